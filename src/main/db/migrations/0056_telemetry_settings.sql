alter table app_settings add column telemetry_enabled integer not null default 1;

create table telemetry_state (
  id text primary key,
  install_id text not null,
  last_heartbeat_day text,
  updated_at text not null
);
