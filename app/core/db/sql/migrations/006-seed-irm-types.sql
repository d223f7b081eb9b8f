-- Written by `npm run schema` from core/db/schema.

INSERT INTO `IrmTypes` (`IrmId`, `IrmShowRank`) VALUES
  (0, 1),
  (5, 1),
  (7, 1),
  (10, 0),
  (15, 0),
  (20, 0);
