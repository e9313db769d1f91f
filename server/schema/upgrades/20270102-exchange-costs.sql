-- The cost of goods given out in exchanges stands apart from that of sales, also for the days that are over.
alter table trade_days add column exchange_cogs numeric not null default 0;
insert into trade_days (tenant_id, day, slot, exchange_cogs)
select s.tenant_id, c.day, 0, sum(c.sign * s.cogs)
  from sales s cross join lateral (values (s.booked_on, 1), (s.voided_on, -1)) c (day, sign)
 where c.day is not null and exists (select from refunds r where r.tenant_id = s.tenant_id and r.exchange_sale_id = s.id)
 group by s.tenant_id, c.day
on conflict (tenant_id, day, slot) do update set exchange_cogs = excluded.exchange_cogs;
