-- Which sessions a key opened that a store's admin may have made: what is made in them opens that store alone.
alter table platform.sessions add column by_given_key boolean not null default false;
