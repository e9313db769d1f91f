-- A template of entries says when it was last changed, so that no form takes back what somebody else has written.
alter table recurring_entries add column updated_at timestamptz;
create trigger touch before update on recurring_entries for each row execute function app.touch();
