create table model_price_records (
  id text primary key not null,
  provider_id text not null,
  model_id text not null,
  input_cost_per_million real,
  output_cost_per_million real,
  cache_read_cost_per_million real,
  cache_write_cost_per_million real,
  currency text not null default 'USD',
  source text not null,
  fetched_at text,
  updated_at text not null
);
create unique index model_price_records_model on model_price_records(provider_id, model_id);
create index model_price_records_updated on model_price_records(updated_at);
