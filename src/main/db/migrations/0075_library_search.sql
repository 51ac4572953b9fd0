-- Three tables share library_catalog_fts. Row id: fts_key * 4, + 1 for WeRead books, + 2 for collections.

create virtual table library_catalog_fts using fts5(
  kind unindexed, id unindexed, search_text, tokenize = 'trigram'
);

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

create trigger articles_deleted after delete on articles
begin
  delete from library_catalog_fts where rowid = old.fts_key * 4;
end;

create trigger weread_books_inserted after insert on weread_books
begin
  insert into library_catalog_fts(rowid, kind, id, search_text)
  values (new.fts_key * 4 + 1, 'weread', new.book_id, new.title || ' ' || coalesce(new.author, '') || ' ' || coalesce(new.intro, ''));
end;

create trigger weread_books_updated
after update of title, author, intro on weread_books
when old.title is not new.title or old.author is not new.author or old.intro is not new.intro
begin
  update library_catalog_fts
  set search_text = new.title || ' ' || coalesce(new.author, '') || ' ' || coalesce(new.intro, '')
  where rowid = old.fts_key * 4 + 1;
end;

create trigger weread_books_deleted after delete on weread_books
begin
  delete from library_catalog_fts where rowid = old.fts_key * 4 + 1;
end;

create trigger collections_inserted after insert on collections
begin
  insert into library_catalog_fts(rowid, kind, id, search_text)
  values (new.fts_key * 4 + 2, 'collection', new.id, new.name || ' ' || coalesce(new."desc", ''));
end;

create trigger collections_updated_text
after update of name, "desc" on collections
begin
  update library_catalog_fts
  set search_text = new.name || ' ' || coalesce(new."desc", '')
  where rowid = old.fts_key * 4 + 2;
end;

create trigger collections_deleted after delete on collections
begin
  delete from library_catalog_fts where rowid = old.fts_key * 4 + 2;
end;

create virtual table distillation_library_fts using fts5(
  annotation_id unindexed, content, tokenize = 'trigram'
);

create trigger annotations_inserted after insert on annotations
when new.distillation_listed
begin
  insert into distillation_library_fts(rowid, annotation_id, content)
  values (new.fts_key, new.id, new.distillation_content);
end;

create trigger annotations_updated
after update of distillation_status, distillation_content on annotations
when old.distillation_status is not new.distillation_status or old.distillation_content is not new.distillation_content
begin
  delete from distillation_library_fts where rowid = old.fts_key;
  insert into distillation_library_fts(rowid, annotation_id, content)
  select new.fts_key, new.id, new.distillation_content
  where new.distillation_listed;
end;

create trigger annotations_deleted after delete on annotations
when old.distillation_listed
begin
  delete from distillation_library_fts where rowid = old.fts_key;
end;
