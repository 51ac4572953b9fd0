create table chatgpt_oauth_accounts (
  id text primary key not null,
  host_id text not null,
  client_id text,
  credential_ref text,
  account_email text,
  account_name text,
  account_subject text,
  status text not null default 'disconnected',
  updated_at text not null
);
