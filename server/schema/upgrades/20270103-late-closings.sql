-- When money changed hands whose document named no shift: a closing that arrives late lets go of what was made behind it.
alter table tenders add unnamed_at timestamptz;
