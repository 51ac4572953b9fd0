create table assistant_execution_runs (
  id text primary key not null,
  created_at text not null,
  agent_id text not null,
  agent_username text,
  agent_nickname text,
  task_type text not null,
  requested_mode text not null,
  effective_mode text not null,
  provider_id text not null,
  provider_name text not null,
  model_name text not null,
  status text not null,
  fallback_reason text,
  input_tokens integer,
  output_tokens integer,
  reasoning_tokens integer,
  cached_input_tokens integer,
  cache_write_tokens integer,
  total_tokens integer,
  estimated_cost_micros integer,
  currency text,
  duration_ms integer,
  step_count integer not null default 0,
  trace_json text
);
create index assistant_execution_runs_created on assistant_execution_runs(created_at);
create index assistant_execution_runs_agent on assistant_execution_runs(agent_id, created_at);
create index assistant_execution_runs_model on assistant_execution_runs(provider_id, model_name, created_at);
