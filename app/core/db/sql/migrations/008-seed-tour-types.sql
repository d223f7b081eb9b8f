-- Written by `npm run schema` from core/db/schema.

INSERT INTO `TourTypes` (`TtId`, `TtType`, `TtDistance`, `TtOrderBy`) VALUES
  (3, 'Type_70m Round', 2, 1),
  (1, 'Type_1440 Round', 4, 2),
  (2, 'Type_2x1440 Round', 8, 3),
  (4, 'Type_Half 1440 Round', 4, 4),
  (5, 'Type_900 Round', 3, 5),
  (6, 'Type_Indoor 18', 2, 6),
  (7, 'Type_Indoor 25', 2, 7),
  (8, 'Type_Indoor 25+18', 4, 8),
  (9, 'Type_Field 12+12', 1, 9),
  (12, 'Type_2xField 12+12', 2, 10),
  (10, 'Type_Field 24+24', 2, 11),
  (11, 'Type_3D', 1, 12),
  (13, 'Type_2x3D', 2, 13),
  (48, 'Type_Run Archery', 1, 14),
  (50, 'Type_Beursault', 1, 15);
