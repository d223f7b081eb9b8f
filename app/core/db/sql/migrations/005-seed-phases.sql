-- Written by `npm run schema` from core/db/schema.

INSERT INTO `Phases` (`PhId`, `PhDescr`, `PhLevel`, `PhIndTeam`, `PhRuleSets`) VALUES
  (0, 'Final', -1, 3, ''),
  (1, 'BronzeFinal', 0, 3, ''),
  (2, 'SemiFinal', -1, 3, ''),
  (4, '4Final', -1, 3, ''),
  (8, '8Final', -1, 3, ''),
  (12, '12Final', 16, 2, ''),
  (16, '16Final', -1, 3, ''),
  (24, '24Final', 32, 1, ''),
  (32, '32Final', -1, 1, ''),
  (48, '48Final', 64, 1, ''),
  (64, '64Final', -1, 1, ''),
  (7, '7final', 8, 1, 'FR'),
  (14, '14final', 16, 1, 'FR');
