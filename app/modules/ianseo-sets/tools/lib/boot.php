<?php
// Starts Ianseo from a checkout, on a scratch database alone: the checkout's own configuration, which may lead to a
// live installation, is never read.

/** The environment carries the password from one tool to the next: other users see a command's options. */
const PASSWORD_VARIABLE = 'IANSEO_SETS_DB_PASSWORD';

/** Where a request names the language that Ianseo translates into. */
const REQUEST_LANGUAGE = 'Language';

function ianseo_sets_db_options(array $options): array
{
    return [
        'db' => $options['db'] ?? 'ianseo_sets_scratch',
        'host' => $options['host'] ?? 'localhost',
        'user' => $options['user'] ?? 'root',
        'pass' => $options['pass'] ?? (getenv(PASSWORD_VARIABLE) ?: ''),
    ];
}

function ianseo_sets_config(string $folder, array $database): object
{
    return (object) [
        'INCLUDE_PATH' => $folder,
        'DOCUMENT_PATH' => $folder . DIRECTORY_SEPARATOR,
        'FONT_PATH' => $folder . DIRECTORY_SEPARATOR . 'Common/tcpdf/fonts/',
        'IanseoServer' => 'https://www.ianseo.net/',
        'WaWrapper' => 'https://api.worldarchery.org/',
        'ExtranetWrapper' => 'https://extranet.worldarchery.org/',
        'USERAUTH' => false,
        'ODF' => '',
        'ACLExcluded' => [],
        'ODF_VERSION' => '2.10',
        'DERANKING' => 32000,
        'DISQUALIFIED' => 31000,
        'DIDNOTSTART' => 30000,
        'DIDNOTFINISH' => 29999,
        'ROOT_DIR' => '/',
        'R_HOST' => $database['host'],
        'W_HOST' => $database['host'],
        'R_USER' => $database['user'],
        'W_USER' => $database['user'],
        'R_PASS' => $database['pass'],
        'W_PASS' => $database['pass'],
        'DB_NAME' => $database['db'],
    ];
}

/** Loads a library as a page of Ianseo does: what it defines is global. */
function ianseo_sets_load(string $library): void
{
    global $CFG;
    require_once $library;
    unset($library);
    foreach (get_defined_vars() as $name => $value) {
        $GLOBALS[$name] = $value;
    }
}

function ianseo_sets_boot(string $folder, array $database): void
{
    $folder = rtrim($folder, '/\\');
    if (!is_file("$folder/Common/Fun_ScriptsOnNewTour.inc.php") || !is_dir("$folder/Modules/Sets")) {
        fwrite(STDERR, "error: '$folder' doesn't look like an Ianseo checkout\n");
        exit(2);
    }
    $folder = realpath($folder);
    chdir($folder);
    set_include_path($folder . PATH_SEPARATOR . get_include_path());
    defined('INSTALL') || define('INSTALL', false);
    $GLOBALS['CFG'] = ianseo_sets_config($folder, $database);
    $_SESSION ??= [];
    $_REQUEST ??= [];

    ianseo_sets_load('Common/distro.inc.php');
    date_default_timezone_set('UTC');
    $GLOBALS['CFG']->LANGUAGE_PATH = $GLOBALS['CFG']->DOCUMENT_PATH . 'Common/Languages/';

    ianseo_sets_load('Common/Fun_DB.inc.php');
    ianseo_sets_load('Common/Globals.inc.php');
    ianseo_sets_load('Common/Lib/Fun_Modules.php');
    ianseo_sets_load('Common/Fun_Various.inc.php');
    ianseo_sets_load('Common/Fun_ScriptsOnNewTour.inc.php');
    // What the page for a new competition has loaded by the time it creates one.
    ianseo_sets_load('Common/Fun_FormatText.inc.php');
    ianseo_sets_load('Common/Lib/Fun_DateTime.inc.php');
    ianseo_sets_load('Common/Lib/Fun_Phases.inc.php');
    ianseo_sets_load('Tournament/Fun_Tournament.local.inc.php');
}
