-- How often people have asked the AI service, which costs money each time.
set local role vantu_platform;
set local search_path = store, app;

create table ai_requests (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  -- A person; the store itself for all of them together.
  about uuid not null,
  -- The last day on which they asked, and how often on that day.
  day date not null default app.today(),
  requests int not null default 1,
  primary key (tenant_id, about)
);

select app.protect(array['ai_requests']);
