-- A counted shift holds what was made before its count, whichever arrives first.
alter table shifts add counted_at timestamptz, add counted_by uuid;
alter table tenders add device text, add made_at timestamptz;

create function app.was_in_count(shift store.shifts, device text, unnamed_at timestamptz, made_at timestamptz) returns boolean
  language sql stable parallel safe
  return case when made_at is null or device = shift.closed_on then coalesce(unnamed_at <= shift.closed_at, true)
              else made_at <= coalesce(shift.counted_at, shift.closed_at) end;
