-- Counts the changes to an item, so that a window knows whether it has missed one.

alter table articles add column revision integer not null default 1;

create trigger articles_revised after update of updated_at on articles
begin
  update articles set revision = old.revision + 1 where fts_key = old.fts_key;
end;
