-- Written by `npm run schema` from core/db/schema.

INSERT INTO `InvolvedType` (`ItId`, `ItDescription`, `ItJudge`) VALUES
  (1, 'Judge', 2),
  (5, 'ChairmanJudge', 3),
  (10, 'Jury', 0),
  (20, 'ChairmanJudgeDeputy', 1),
  (30, 'Speaker', 0),
  (40, 'OrgResponsible', 0);
