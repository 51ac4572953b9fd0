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

-- WeRead's periods and their days were kept by the midnight of the time zone they were asked in, and could not be
-- found from another one. Now they are kept by their date, as its midnight in UTC. The zones' midnights of a date lie
-- between 14 hours before and 12 hours after that.

create table weread_periods as
select id, mode, period_start as was, fetched_at, case mode
    when 'weekly' then (period_start + 14 * 3600 - 4 * 86400) / 604800 * 604800 + 4 * 86400
    when 'monthly' then unixepoch(period_start + 14 * 3600, 'unixepoch', 'start of month')
    when 'annually' then unixepoch(period_start + 14 * 3600, 'unixepoch', 'start of year')
    else 0
  end as start
from weread_reading_stats;

delete from weread_reading_stats where id in (
  select id from (
    select id, row_number() over (partition by mode, start order by fetched_at desc) as age from weread_periods
  ) where age > 1
);

update weread_reading_stats as stats set
  id = stats.mode || ':' || period.start,
  period_start = period.start,
  data = case when json_valid(data) then json_set(data, '$.readTimes', json((
    select json_group_object(case
        when cast(key as integer) = 0 then key
        when stats.mode = 'annually' then unixepoch(key + 14 * 3600, 'unixepoch', 'start of month')
        when stats.mode = 'overall' then unixepoch(key + 14 * 3600, 'unixepoch', 'start of year')
        else cast(round((key + period.start - period.was) / 86400.0) as integer) * 86400
      end, value)
    from json_each(data, '$.readTimes')
  ))) else data end
from weread_periods as period where period.id = stats.id;

drop table weread_periods;
