-- Finds "café" by "cafe", and the other way round, among items, collections and distillations.

drop table library_catalog_fts;
create virtual table library_catalog_fts using fts5(
  kind unindexed, id unindexed, search_text, tokenize = 'trigram remove_diacritics 1'
);
insert into library_catalog_fts(rowid, kind, id, search_text)
select fts_key * 4, 'article', id, search_text from articles;
insert into library_catalog_fts(rowid, kind, id, search_text)
select fts_key * 4 + 1, 'weread', book_id, title || ' ' || coalesce(author, '') || ' ' || coalesce(intro, '')
from weread_books;
insert into library_catalog_fts(rowid, kind, id, search_text)
select fts_key * 4 + 2, 'collection', id, name || ' ' || coalesce("desc", '') from collections;

drop table distillation_library_fts;
create virtual table distillation_library_fts using fts5(
  annotation_id unindexed, content, tokenize = 'trigram remove_diacritics 1'
);
insert into distillation_library_fts(rowid, annotation_id, content)
select fts_key, id, distillation_content from annotations where distillation_listed;
