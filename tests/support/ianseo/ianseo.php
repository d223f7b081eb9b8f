<?php
// Stands in for Ianseo: the routines that rule sets and the tools beside them call, over Ianseo's own tables.

const ProgramBuild = 'stand-in';

function database(): mysqli
{
    static $database;
    if (!$database) {
        global $CFG;
        [$host, $port] = explode(':', $CFG->W_HOST);
        $database = new mysqli($host, $CFG->W_USER, $CFG->W_PASS, $CFG->DB_NAME, intval($port));
        // Ianseo leaves out columns that have no default.
        $database->query("SET sql_mode = ''");
    }
    return $database;
}

function safe_r_sql(string $sql): mysqli_result|bool
{
    return database()->query($sql);
}

function safe_w_sql(string $sql): mysqli_result|bool
{
    return database()->query($sql);
}

function StrSafe_DB(mixed $value): string
{
    return "'" . database()->real_escape_string((string) $value) . "'";
}

function GetParameter(string $name): string
{
    return $name === 'DBUpdate' ? '2026-01-01 00:00:00' : '';
}

function get_text(string $text, string $module = 'Common'): string
{
    $language = $_REQUEST['Language'] ?? 'en';
    $known = ['Type_Indoor 18' => ['en' => 'Indoor 18 m', 'fr' => 'Salle 18 m'], 'Distances' => ['en' => 'Distances']];
    return $known[$text][$language] ?? "<b>[[$text]@[$language]@[$module]]</b>";
}

function GetSetupFile(int $TourId, int $ToType, string $rule, string $SubRule, string $name): void
{
    require current(glob("Modules/Sets/*/Setup_{$ToType}_$rule.php"));
    $stamp = StrSafe_DB("$rule|$tourDetTypeName|$name");
    safe_w_sql("UPDATE Divisions SET DivTourRules = $stamp WHERE DivTournament = $TourId");
}

/** A team event has as many archers as its groups together. */
function calcMaxTeamPerson(array $events): void
{
    foreach ($events as $event) {
        $event = StrSafe_DB($event);
        $tournament = intval($_SESSION['TourId']);
        safe_w_sql("UPDATE Events SET EvMaxTeamPerson = (SELECT SUM(EcNumber) FROM (SELECT DISTINCT EcTeamEvent, EcNumber
            FROM EventClass WHERE EcTeamEvent > 0 AND EcCode = $event AND EcTournament = $tournament) AS teams)
            WHERE EvTeamEvent = 1 AND EvCode = $event AND EvTournament = $tournament");
    }
}
