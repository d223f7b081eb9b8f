<?php
// Lists the rule sets that Ianseo offers for a new competition, or creates a competition from one of them and tells
// every row that this wrote. One process handles one set, since Ianseo loads its set-up files once.

require_once __DIR__ . '/lib/boot.php';

error_reporting(E_ALL & ~E_DEPRECATED & ~E_USER_DEPRECATED & ~E_NOTICE & ~E_USER_NOTICE & ~E_WARNING & ~E_USER_WARNING);
ini_set('display_errors', 'stderr');

/** The same for every run, so that Ianseo's error messages are too. */
const COLLECTOR_TOUR_ID = 990001;

/** The tables that a set fills: the column of the competition, and the order of the rows. */
const RULE_TABLES = [
    'Divisions' => ['DivTournament', 'DivViewOrder, DivId'],
    'Classes' => ['ClTournament', 'ClViewOrder, ClId'],
    'SubClass' => ['ScTournament', 'ScViewOrder, ScId'],
    'Events' => ['EvTournament', 'EvTeamEvent, EvProgr, EvCode'],
    'EventClass' => ['EcTournament', 'EcTeamEvent, EcCode, EcNumber, EcDivision, EcClass, EcSubClass'],
    'TournamentDistances' => ['TdTournament', 'TdClasses'],
    'DistanceInformation' => ['DiTournament', 'DiType, DiSession, DiDistance'],
    'TargetFaces' => ['TfTournament', 'TfId'],
    'Session' => ['SesTournament', 'SesType, SesOrder'],
    'Eliminations' => ['ElTournament', 'ElElimPhase, ElEventCode, ElQualRank'],
    'RoundRobinLevel' => ['RrLevTournament', 'RrLevTeam, RrLevEvent, RrLevLevel'],
    'RoundRobinGroup' => ['RrGrTournament', 'RrGrTeam, RrGrEvent, RrGrLevel, RrGrGroup'],
    'RoundRobinGrids' => [
        'RrGridTournament',
        'RrGridTeam, RrGridEvent, RrGridLevel, RrGridGroup, RrGridRound, RrGridItem',
    ],
    'RoundRobinParticipants' => [
        'RrPartTournament',
        'RrPartTeam, RrPartEvent, RrPartLevel, RrPartGroup, RrPartDestItem',
    ],
    'RoundRobinMatches' => [
        'RrMatchTournament',
        'RrMatchTeam, RrMatchEvent, RrMatchLevel, RrMatchGroup, RrMatchRound, RrMatchMatchNo',
    ],
    'ModulesParameters' => ['MpTournament', 'MpModule, MpParameter'],
];

/** Filled along with the rules, and no part of them. */
const CLEANUP_ONLY = [
    'Finals' => 'FinTournament',
    'TeamFinals' => 'TfTournament',
    'FinSchedule' => 'FSTournament',
    'Entries' => 'EnTournament',
];

/** Where a row came from, and when it is due. */
const SKIP_COLUMNS = [
    'DivTourRules', 'ClTourRules', 'EvTourRules', 'EcTourRules', 'TdTourRules', 'DiTourRules', 'TfTourRules',
    'DiDay', 'DiStart', 'DiWarmStart', 'DiWarmDuration', 'DiOptions', 'DiTargets', 'DiScoringEnds', 'DiScoringOffset',
    'SesDtStart', 'SesDtEnd', 'SesStatus', 'SesOdfCode', 'SesOdfPeriod', 'SesOdfVenue', 'SesOdfLocation',
    'SesLocation', 'SesEvents', 'RrLevDateTime', 'RrGrDateTime', 'RrPartDateTime', 'RrMatchDateTime', 'ElDateTime',
];

function stopWith(string $message): never
{
    fwrite(STDERR, "$message\n");
    exit(1);
}

function translated(string $language, callable $read): mixed
{
    $_REQUEST[REQUEST_LANGUAGE] = $language;
    try {
        return $read();
    } finally {
        unset($_REQUEST[REQUEST_LANGUAGE]);
    }
}

/** The types of competitions by their ids, as the form names them. */
function tourTypes(): array
{
    $types = [];
    foreach (safe_r_sql('SELECT TtId, TtType, TtDistance FROM TourTypes ORDER BY TtOrderBy') as $type) {
        $distances = intval($type['TtDistance']);
        $count = $distances ? " - $distances " . get_text($distances == 1 ? 'Distance' : 'Distances', 'Tournament') : '';
        $types[$type['TtId']] = get_text($type['TtType'], 'Tournament') . $count;
    }
    return $types;
}

/** The registry of sets as the files of all federations fill it, and the folder of each. */
function readSetTypes(): array
{
    $TourTypes = tourTypes();
    $SetType = [];
    $folders = [];
    foreach (glob('Modules/Sets/*/sets.php') as $file) {
        require $file;
        $folders += array_fill_keys(array_keys($SetType), basename(dirname($file)));
    }
    return [$SetType, $folders, $TourTypes];
}

function listSets(): array
{
    [$english, $folders, $types] = translated('en', 'readSetTypes');
    [$french, , $frenchTypes] = translated('fr', 'readSetTypes');
    $nameIn = fn (string $language, string $name) => translated($language, fn () => get_text($name, 'Install'));

    $federations = [];
    foreach ($english as $code => $set) {
        $federation = [
            'code' => (string) $code,
            'folder' => $folders[$code] ?? (string) $code,
            'noc' => $set['noc'] ?? '',
            'label' => ['en' => $set['descr'] ?? $code, 'fr' => $french[$code]['descr'] ?? $set['descr'] ?? $code],
            'types' => [],
        ];
        foreach (array_keys($set['types'] ?? []) as $type) {
            $rules = [];
            foreach (array_values($set['rules'][$type] ?? []) as $index => $name) {
                $label = ['en' => $nameIn('en', $name), 'fr' => $nameIn('fr', $name)];
                $rules[] = ['subRule' => $index + 1, 'name' => $name, 'label' => $label];
            }
            $label = ['en' => $types[$type] ?? (string) $type, 'fr' => $frenchTypes[$type] ?? (string) $type];
            $federation['types'][] = ['toType' => intval($type), 'label' => $label, 'rules' => $rules];
        }
        $federations[] = $federation;
    }
    return [
        'ianseoBuild' => defined('ProgramBuild') ? (string) constant('ProgramBuild') : '',
        'dbVersion' => (string) GetParameter('DBUpdate'),
        'federations' => $federations,
    ];
}

/** Takes the scratch competition away, with whatever an earlier run left of it. */
function deleteCompetition(): void
{
    foreach (array_map(fn ($table) => $table[0], RULE_TABLES) + CLEANUP_ONLY as $table => $column) {
        safe_w_sql("DELETE FROM $table WHERE $column = " . COLLECTOR_TOUR_ID);
    }
    safe_w_sql('DELETE FROM Tournament WHERE ToId = ' . COLLECTOR_TOUR_ID);
}

/** Inserts the row that the form for a new competition inserts. */
function insertCompetition(array $run): void
{
    $code = 'X' . strtoupper(substr(bin2hex(random_bytes(4)), 0, 7));
    $columns = [
        'ToId' => COLLECTOR_TOUR_ID,
        'ToType' => $run['type'],
        'ToCode' => $code,
        'ToIocCode' => '',
        'ToName' => $code,
        'ToNameShort' => $code,
        'ToCommitee' => '0000000',
        'ToComDescr' => 'collector',
        'ToWhere' => 'collector',
        'ToVenue' => 'collector',
        'ToTimeZone' => '+01:00',
        'ToWhenFrom' => $run['from'],
        'ToWhenTo' => $run['to'],
        'ToCurrency' => 'EUR',
        'ToPrintLang' => 'en',
        'ToPrintChars' => 0,
        'ToPrintPaper' => 0,
        'ToUseHHT' => 0,
        'ToIsORIS' => 0,
        'ToDbVersion' => GetParameter('DBUpdate'),
        'ToTypeSubRule' => $run['name'],
        'ToLocRule' => $run['rule'],
        'ToCountry' => '',
    ];
    $values = array_map(fn ($column, $value) => "$column = " . StrSafe_DB($value), array_keys($columns), $columns);
    safe_w_sql('INSERT INTO Tournament SET ' . implode(', ', $values));

    $_SESSION['TourId'] = COLLECTOR_TOUR_ID;
    $_SESSION['TourCode'] = $code;
    $_SESSION['TourRealWhenFrom'] = $run['from'];
    $_SESSION['TourRealWhenTo'] = $run['to'];
    $_SESSION['TourType'] = $run['type'];
    $_SESSION['TourLocRule'] = $run['rule'];
}

/** Lets Ianseo create the rules, and answers why it could not. */
function createRules(array $run): ?string
{
    ob_start();
    try {
        GetSetupFile(COLLECTOR_TOUR_ID, $run['type'], $run['rule'], $run['sub'], $run['name']);
        $teams = 'SELECT DISTINCT EcCode FROM EventClass WHERE EcTeamEvent != 0 AND EcTournament = ' . COLLECTOR_TOUR_ID;
        // For all events at once, Ianseo would write the sum of all teams on one of them.
        foreach (safe_r_sql($teams) as $event) {
            calcMaxTeamPerson([$event['EcCode']]);
        }
    } catch (Throwable $failure) {
        ob_end_clean();
        return $failure->getMessage();
    }
    $output = trim(ob_get_clean());
    if ($output !== '') {
        fwrite(STDERR, '[ianseo output] ' . substr($output, 0, 400) . "\n");
    }
    return null;
}

function dumpTable(string $table, string $tournament, string $order): array
{
    $numeric = [];
    foreach (safe_r_sql("SHOW COLUMNS FROM $table") as $column) {
        $numeric[$column['Field']] = preg_match('/int|decimal|float|double/i', $column['Type']) === 1;
    }
    $rows = [];
    foreach (safe_r_sql("SELECT * FROM $table WHERE $tournament = " . COLLECTOR_TOUR_ID . " ORDER BY $order") as $row) {
        $dumped = [];
        foreach (array_diff_key($row, array_flip(SKIP_COLUMNS)) as $column => $value) {
            $dumped[$column] = $numeric[$column] && is_numeric($value) ? $value + 0 : $value;
        }
        $rows[] = [...$dumped, $tournament => '{ToId}'];
    }
    return $rows;
}

function runSet(array $run): array
{
    deleteCompetition();
    insertCompetition($run);
    $error = createRules($run);

    $result = [];
    foreach (RULE_TABLES as $table => [$tournament, $order]) {
        $result[$table] = dumpTable($table, $tournament, $order);
    }
    foreach (safe_r_sql('SELECT * FROM Tournament WHERE ToId = ' . COLLECTOR_TOUR_ID) as $row) {
        $result['Tournament'] = $row;
    }
    // The set-up file names the type inside Ianseo's function, which stamps it on the rows.
    $stamps = safe_r_sql('SELECT DivTourRules FROM Divisions WHERE DivTournament = ' . COLLECTOR_TOUR_ID . ' LIMIT 1');
    $result['TypeName'] = '';
    foreach ($stamps as $division) {
        $result['TypeName'] = explode('|', (string) $division['DivTourRules'])[1] ?? '';
    }
    deleteCompetition();
    return [...$result, 'Error' => $error];
}

$names = ['ianseo:', 'db:', 'host:', 'user:', 'pass:', 'list', 'run', 'rule:', 'type:', 'sub:', 'name:', 'from:', 'to:'];
$options = getopt('', $names);
if (!isset($options['ianseo']) || !isset($options['list']) && !isset($options['run'])) {
    stopWith('usage: collect-one.php --ianseo=FOLDER (--list | --run --rule=CODE --type=N [--sub=N] [--name=NAME]'
        . ' [--from=DATE] [--to=DATE]) [--db=NAME] [--host=HOST] [--user=USER] [--pass=PASSWORD]');
}
$from = $options['from'] ?? '2026-06-13';
$run = [
    'rule' => $options['rule'] ?? '',
    'type' => $options['type'] ?? '',
    'sub' => ($options['sub'] ?? '') ?: '1',
    'name' => $options['name'] ?? '',
    'from' => $from,
    'to' => $options['to'] ?? $from,
];
if (!isset($options['list']) && (!$run['rule'] || !$run['type'] || !preg_match('/^\d{4}-\d{2}-\d{2}$/D', $from))) {
    stopWith('error: --rule, --type and --from=YYYY-MM-DD are required');
}
ianseo_sets_boot($options['ianseo'], ianseo_sets_db_options($options));
$answer = isset($options['list']) ? listSets() : runSet($run);
echo json_encode($answer, JSON_UNESCAPED_UNICODE | JSON_UNESCAPED_SLASHES | JSON_INVALID_UTF8_SUBSTITUTE), "\n";
