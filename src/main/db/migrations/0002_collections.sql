create table collections (
  id text not null unique,
  name text not null,
  "desc" text,
  created_at text not null,
  updated_at text not null,
  fts_key integer primary key
);
create index collections_updated on collections(updated_at);

create table collection_members (
  collection_id text not null references collections(id) on delete cascade,
  member_kind text not null,
  member_id text not null,
  added_at text not null,
  unique (collection_id, member_kind, member_id)
);
create index collection_members_added on collection_members(collection_id, added_at);
create index collection_members_member on collection_members(member_kind, member_id);

create table library_pins (
  target_kind text not null,
  target_id text not null,
  pinned_at text not null,
  unique (target_kind, target_id)
);
create index library_pins_pinned on library_pins(pinned_at);
