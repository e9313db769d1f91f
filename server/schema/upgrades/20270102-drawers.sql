-- The device that closed a shift: what it has let wait was in the drawer by then.
alter table shifts add closed_on text;
