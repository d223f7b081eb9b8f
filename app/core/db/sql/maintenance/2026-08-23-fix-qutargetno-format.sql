-- Writes every target number as Ianseo does: the session, the target on four digits and the letter, as in 10001A.
-- For a web edition's MariaDB database, once and after a backup. Where the server finds a value too long for the
-- column, let Ianseo upgrade its own tables first.

START TRANSACTION;

UPDATE `Qualifications`
SET `QuTargetNo` = IF(`QuTarget` = 0 OR `QuLetter` = '', '', CONCAT(`QuSession`, LPAD(`QuTarget`, 4, '0'), UPPER(`QuLetter`)))
WHERE BINARY `QuTargetNo`
  <> BINARY IF(`QuTarget` = 0 OR `QuLetter` = '', '', CONCAT(`QuSession`, LPAD(`QuTarget`, 4, '0'), UPPER(`QuLetter`)));

COMMIT;
