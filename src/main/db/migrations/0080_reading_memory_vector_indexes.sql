-- Tells whether an entry has its vector without touching the vector's page.
create index reading_memory_evidence_vectors_versions
  on reading_memory_evidence_vectors(model_version, evidence_id, dimension, source_version, projector_version);

create index reading_memory_evidence_entries_recent
  on reading_memory_evidence_entries(source_created_at desc, id);
