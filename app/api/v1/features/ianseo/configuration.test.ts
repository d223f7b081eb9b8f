/*
 * Checks how the managed block gets into a PHP configuration and which gate counts afterwards. The
 * first tests work on text alone: `withManagedLogin` writes, `readGate` reads back. The last group
 * runs the result in PHP, with a folder in the place of Ianseo's, and looks at the settings and
 * files that this leaves.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { useFolder } from '../../../../../tests/support/folder'
import { type ManagedLogin, readGate, withManagedLogin } from './configuration'

const source = { path: 'Modules/Custom/marwen/Authentication', isBelowIanseo: true }
const OFF: ManagedLogin = { enabled: false, oauth: null }
/**
 * The secret gathers what could break on its way into a PHP string: both quotes, patterns such as
 * `$&` that `String.replace` would expand, a closing tag, and a last backslash that would escape
 * the closing quote unless doubled.
 */
const oauth = {
  clientId: 'ianseo-self-1',
  clientSecret: `it's "a" \\ $1 $' $& ?> secret\\`,
  authBaseUrl: 'https://account.example',
  cloudBaseUrl: 'https://cloud.example',
  redirectUri: 'https://club.example/Modules/Authentication/MarwenCallback.php',
}

test.each([
  ['$CFG->USERAUTH = true;\n// $CFG->USERAUTH = false;', true],
  ['$CFG->USERAUTH=TRUE;\n $CFG->USERAUTH = 0; # $CFG->USERAUTH = 1;', false],
  ['$CFG->W_PASS = "// "; $CFG->USERAUTH = 1; /* $CFG->USERAUTH = false; */', true],
  ["$CFG->NOTE = '$CFG->USERAUTH = true;';", null],
])('of the lines %j, the last that runs decides', (lines, gate) => {
  expect(readGate(`<?php\n${lines}`)).toBe(gate)
})

test.each([
  ['with a closing tag', "<?php\n$CFG->W_PASS = 'a';\n?>\n"],
  ['without one', "<?php\n$CFG->W_PASS = 'a?>b';\n"],
  ['that goes on behind one', "<?php $CFG->W_PASS = 'a'; ?>\n<?php $CFG->USERAUTH = true;\n"],
])('a configuration %s keeps all its lines, and one block that has the last word', (_, configuration) => {
  const once = withManagedLogin(configuration, { enabled: true, oauth }, source)
  const twice = withManagedLogin(once, OFF, source)
  expect([readGate(once), readGate(twice)]).toEqual([true, false])
  // Equal to the character: the block is exchanged where it stands, so repeated changes pile up
  // neither blocks nor blank lines.
  expect(withManagedLogin(twice, { enabled: true, oauth }, source)).toBe(once)
  for (const line of configuration.split('\n')) expect(twice).toContain(line)
})

test('a line that somebody has written behind the block does not overrule it', () => {
  // The added line sets the gate behind the block, so the block has to move to the end instead of
  // staying in place.
  const configuration = `${withManagedLogin('<?php\n', OFF, source)}$CFG->USERAUTH = true;\n`
  expect(readGate(withManagedLogin(configuration, OFF, source))).toBe(false)
})

// `error` is set when the program cannot be started, so machines without PHP skip this group.
describe.skipIf(spawnSync('php', ['-v']).error)('PHP', () => {
  const root = useFolder()

  /** What Ianseo finds in its settings after its configuration has run. */
  function run(configuration: string) {
    writeFileSync(join(root, 'config.php'), configuration)
    // `$before` is counted before it exists itself, hence the 1 taken off: 0 means that the
    // configuration leaves no variable of its own behind.
    const code = `$CFG = new stdClass; $CFG->DOCUMENT_PATH = $argv[1] . '/'; $CFG->MARWEN_AUTH = 'old';
      $before = count(get_defined_vars()); require $argv[1] . '/config.php';
      echo json_encode([$CFG->USERAUTH, $CFG->MARWEN_AUTH ?? null, count(get_defined_vars()) - $before - 1]);`
    return JSON.parse(execFileSync('php', ['-d', 'display_errors=1', '-r', code, root], { encoding: 'utf8' }))
  }

  test.each(['<?php\n', '<?php\n?>', '<?php ?>\n<?php\n'])('reads the gate and the client as set after %j', (start) => {
    const configuration = withManagedLogin(start, { enabled: true, oauth }, source)
    const { clientId, clientSecret, authBaseUrl, cloudBaseUrl, redirectUri } = oauth
    const client = {
      client_id: clientId,
      client_secret: clientSecret,
      auth_base_url: authBaseUrl,
      cloud_base_url: cloudBaseUrl,
      redirect_uri: redirectUri,
    }
    expect(run(configuration)).toEqual([true, client, 0])
    // Null although `run` had set 'old': without a client, the block unsets the setting.
    expect(run(withManagedLogin(configuration, OFF, source))).toEqual([false, null, 0])
  })

  test('brings back the module that an update of Ianseo has removed, and only while a login is asked for', () => {
    mkdirSync(join(root, source.path, 'pages'), { recursive: true })
    for (const file of ['BlockFunction.php', 'pages/login.php']) writeFileSync(join(root, source.path, file), '<?php')
    const deployed = () => existsSync(join(root, 'Modules/Authentication/pages/login.php'))
    // The closed gate comes first, since a copy once made would stay and hide a wrong one.
    run(withManagedLogin('<?php\n', OFF, source))
    expect(deployed()).toBe(false)
    run(withManagedLogin('<?php\n', { enabled: true, oauth: null }, source))
    expect(deployed()).toBe(true)
  })
})
