-- One transaction for a whole long text would hold up every other write. So it is written in slices, which belong to no
-- item until the last one is there. `article_bodies` still gives each text in one piece, also to older versions.

alter table article_bodies rename to article_body_rows;

create table article_long_texts (
  id integer primary key,
  article_id text unique references articles(id) on delete cascade
);

create table article_long_text_slices (
  text_id integer not null references article_long_texts(id) on delete cascade,
  field text not null,
  position integer not null,
  slice text not null,
  primary key (text_id, field, position)
);

create view article_bodies as
select
  -- Older versions restore a backup in this order.
  rowid as rowid,
  article_id,
  lead_image_url,
  coalesce(content_html, (
    select group_concat(slice, '') from (
      select slice from article_long_texts texts join article_long_text_slices on text_id = texts.id
      where texts.article_id = body.article_id and field = 'content_html' order by position))) as content_html,
  coalesce(ebook_chapters, (
    select group_concat(slice, '') from (
      select slice from article_long_texts texts join article_long_text_slices on text_id = texts.id
      where texts.article_id = body.article_id and field = 'ebook_chapters' order by position))) as ebook_chapters,
  coalesce(ebook_index, (
    select group_concat(slice, '') from (
      select slice from article_long_texts texts join article_long_text_slices on text_id = texts.id
      where texts.article_id = body.article_id and field = 'ebook_index' order by position))) as ebook_index,
  focus_co_reading_plan
from article_body_rows body;

create trigger article_bodies_insert instead of insert on article_bodies
begin
  insert into article_body_rows
    (article_id, lead_image_url, content_html, ebook_chapters, ebook_index, focus_co_reading_plan)
  values (new.article_id, new.lead_image_url, new.content_html, new.ebook_chapters, new.ebook_index,
    new.focus_co_reading_plan);
end;

create trigger article_bodies_update instead of update on article_bodies
begin
  update article_body_rows
  set lead_image_url = new.lead_image_url, content_html = new.content_html, ebook_chapters = new.ebook_chapters,
    ebook_index = new.ebook_index, focus_co_reading_plan = new.focus_co_reading_plan
  where article_id = old.article_id;
  delete from article_long_texts where article_id = old.article_id;
end;
