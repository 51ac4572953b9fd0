-- An item's address is searched only if it leads to the web: the others are made of identifiers.

drop trigger articles_inserted;
drop trigger articles_updated_text;
alter table articles drop column search_text;

alter table articles add column web_addresses text generated always as (
  iif(url like 'http://%' or url like 'https://%', url, '') || ' '
  || iif(canonical_url like 'http://%' or canonical_url like 'https://%', canonical_url, '')
) virtual;

alter table articles add column search_text text generated always as (
  title || ' ' || coalesce(byline, '') || ' ' || coalesce(site_name, '') || ' ' || coalesce(excerpt, '')
  || ' ' || web_addresses || ' ' || metadata_text
) virtual;

create trigger articles_inserted after insert on articles
begin
  insert into library_catalog_fts(rowid, kind, id, search_text)
  values (new.fts_key * 4, 'article', new.id, new.search_text);
end;

create trigger articles_updated_text
after update of title, byline, site_name, excerpt, url, canonical_url, ebook_metadata, pdf_metadata, text_metadata on articles
when old.search_text <> new.search_text
begin
  update library_catalog_fts set search_text = new.search_text where rowid = old.fts_key * 4;
end;

insert or replace into library_catalog_fts(rowid, kind, id, search_text)
select fts_key * 4, 'article', id, search_text from articles
where not (web_addresses = url || ' ' || canonical_url);

-- Finds one or two characters in the evidence: by the trigrams that begin with them, or as the end of a text.

create virtual table reading_memory_evidence_trigrams using fts5vocab(reading_memory_evidence_fts, instance);
create index reading_memory_evidence_entries_ending
  on reading_memory_evidence_entries(lower(substr(search_text, -2)));
