-- Each row is written where it is missing; what the user has changed since stays.

INSERT OR IGNORE INTO `MwSchemaVersion` (`Version`, `AppliedAt`) VALUES (2, datetime('now'));

INSERT OR IGNORE INTO `ModulesParameters` (`MpModule`, `MpParameter`, `MpTournament`, `MpValue`) VALUES
  ('Marwen', 'theme', 0, 'theme-bullseye-night'),
  ('Marwen', 'locale', 0, 'fr'),
  ('Marwen', 'accentColor', 0, 'auto'),
  ('Marwen', 'density', 0, 'comfortable'),
  ('Marwen', 'textSize', 0, 'default');

INSERT OR IGNORE INTO `MwUpdateState` (rowid, `CurrentVersion`, `AvailableVersion`, `ChannelName`, `UpdatedAt`)
VALUES (1, '0.2.0-shell.0', NULL, 'stable', datetime('now'));
