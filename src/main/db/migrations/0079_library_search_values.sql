-- The search reads the texts in an item's metadata, not the stored JSON with the names of its keys.

drop trigger articles_inserted;
drop trigger articles_updated_text;
alter table articles drop column search_text;

alter table articles add column metadata_text text generated always as (
  iif(json_valid(ebook_metadata),
    concat_ws(' ', ebook_metadata ->> 'format', ebook_metadata ->> 'fileName', ebook_metadata ->> 'displayTitle',
      ebook_metadata ->> 'originalTitle', ebook_metadata ->> 'description'), '')
  || iif(json_valid(pdf_metadata),
    concat_ws(' ', pdf_metadata ->> 'fileName', pdf_metadata ->> 'title', pdf_metadata ->> 'author'), '')
  || iif(json_valid(text_metadata), coalesce(text_metadata ->> 'format', ''), '')
) virtual;

alter table articles add column search_text text generated always as (
  title || ' ' || coalesce(byline, '') || ' ' || coalesce(site_name, '') || ' ' || coalesce(excerpt, '')
  || ' ' || url || ' ' || canonical_url || ' ' || metadata_text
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
where coalesce(ebook_metadata, pdf_metadata, text_metadata) is not null;
