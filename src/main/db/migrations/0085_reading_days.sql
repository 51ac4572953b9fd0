-- The local dates on which an item was read. They outlive the item: a book that was finished and thrown away was
-- read all the same.

create table article_reading_days (
  article_id text not null,
  day text not null,
  primary key (article_id, day)
);

-- Of earlier days only the last position of an item, its last change and the reader's notes still tell.
insert into article_reading_days (article_id, day)
select article_id, day from (
  select id as article_id, date(updated_at, 'localtime') as day from articles
  union
  select id, date(json_extract(reading_progress, '$.updatedAt'), 'localtime') from articles
  where json_valid(reading_progress)
  union
  select article_id, date(created_at, 'localtime') from annotations where author <> 'ai'
  union
  select a.article_id, date(c.created_at, 'localtime')
  from comments c cross join annotations a on a.id = c.annotation_id where c.author <> 'ai'
) where day is not null;
