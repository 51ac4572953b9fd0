create table reading_memory_evidence_vectors (
  evidence_id text not null references reading_memory_evidence_entries(id) on delete cascade,
  model_version text not null,
  source_version text not null,
  projector_version text not null,
  dimension integer not null check (typeof(dimension) = 'integer' and dimension between 1 and 2147483647),
  vector blob not null check (typeof(vector) = 'blob' and length(vector) = dimension * 4),
  primary key (evidence_id, model_version)
);
create index reading_memory_evidence_vectors_model
  on reading_memory_evidence_vectors(model_version, evidence_id);

create table reading_memory_semantic_state (
  id integer primary key check (id = 1),
  active_model_version text not null
);
