import type { OAuthClient } from '../../../../core/engine/access/ianseo-login.operations'

/** What Ianseo's configuration gets from this installation. */
export interface ManagedLogin {
  /** Whether Ianseo's pages ask for a login. */
  enabled: boolean
  /** With what they sign people in by their Marwen accounts. */
  oauth: OAuthClient | null
}

/** Where the sign-in module comes from: below Ianseo's own folder, or anywhere on the machine. */
export interface ModuleSource {
  path: string
  isBelowIanseo: boolean
}

const BEGIN =
  '// === MARWEN_IANSEO_AUTH BEGIN (managed by Marwen - Settings -> Ianseo Authentication; do not edit by hand) ==='
const END = '// === MARWEN_IANSEO_AUTH END ==='

/** The file of the sign-in module without which Ianseo refuses every page while it asks for a login. */
export const PROOF_OF_MODULE = 'BlockFunction.php'

/** Strings, comments, and a closing tag with all up to the next opening one. */
const ASIDE =
  /'(?:\\.|[^'\\])*'|"(?:\\.|[^"\\])*"|\/\*.*?\*\/|(?:\/\/|#)(?:(?!\?>)[^\r\n])*|\?>(?:(?!<\?(?:php|=)).)*(?:<\?(?:php|=)|$)/gs

/** Whether Ianseo asks for a login; nothing where its configuration does not say. As when it runs, the last word counts. */
export function readGate(configuration: string): boolean | null {
  const code = configuration.replace(ASIDE, (aside) => (/^['"]/.test(aside) ? "''" : ' '))
  const value = [...code.matchAll(/\$CFG->USERAUTH\s*=\s*(true|false|[01])\s*;/gi)].at(-1)?.[1]
  return value === undefined ? null : /^(?:true|1)$/i.test(value)
}

const quoted = (text: string) => `'${text.replace(/[\\']/g, '\\$&')}'`

/** Ianseo's updates remove what lies in its folder of modules: the next page that loads brings the module back. */
const redeployment = ({
  path,
  isBelowIanseo,
}: ModuleSource) => `if (!empty($CFG->USERAUTH) && !empty($CFG->DOCUMENT_PATH)) {
    (function ($root) {
        $target = $root . '/Modules/Authentication';
        $source = ${isBelowIanseo ? '$root . ' : ''}${quoted(isBelowIanseo ? `/${path}` : path)};
        if (is_file($target . '/${PROOF_OF_MODULE}') || !is_dir($source)) return;
        $copy = function ($from, $to) use (&$copy) {
            if (!is_dir($to)) @mkdir($to, 0755, true);
            foreach (@scandir($from) ?: array() as $name) {
                if ($name === '.' || $name === '..') continue;
                if (is_dir($from . '/' . $name)) $copy($from . '/' . $name, $to . '/' . $name);
                else @copy($from . '/' . $name, $to . '/' . $name);
            }
        };
        $copy($source, $target);
    })(rtrim($CFG->DOCUMENT_PATH, '/\\\\'));
}`

function clientOf(oauth: OAuthClient | null) {
  if (!oauth) return ['unset($CFG->MARWEN_AUTH);']
  const values = {
    client_id: oauth.clientId,
    client_secret: oauth.clientSecret,
    auth_base_url: oauth.authBaseUrl,
    cloud_base_url: oauth.cloudBaseUrl,
    redirect_uri: oauth.redirectUri,
  }
  const lines = Object.entries(values).map(([key, value]) => `    ${quoted(key)} => ${quoted(value)},`)
  return ['$CFG->MARWEN_AUTH = array(', ...lines, ');']
}

const managedBlock = ({ enabled, oauth }: ManagedLogin, source: ModuleSource) =>
  [BEGIN, `$CFG->USERAUTH = ${enabled};`, ...clientOf(oauth), redeployment(source), END].join('\n')

/** Where the file's last closing tag stands, unless code follows it. */
function closingTag(configuration: string): number | undefined {
  const last = [...configuration.matchAll(ASIDE)].at(-1)
  return last?.[0].startsWith('?>') && !/<\?(?:php|=)$/.test(last[0]) ? last.index : undefined
}

function withBlock(configuration: string, block: string): string {
  const closing = closingTag(configuration)
  if (closing === undefined) return `${configuration.trimEnd()}\n\n${block}\n`
  return `${configuration.slice(0, closing)}${block}\n${configuration.slice(closing)}`
}

/** The configuration with the block in place of the one that it has, or behind lines that would overrule it. */
export function withManagedLogin(configuration: string, login: ManagedLogin, source: ModuleSource): string {
  const block = managedBlock(login, source)
  const end = configuration.lastIndexOf(END)
  const begin = end < 0 ? -1 : configuration.lastIndexOf(BEGIN, end)
  if (begin < 0) return withBlock(configuration, block)
  const [before, after] = [configuration.slice(0, begin), configuration.slice(end + END.length)]
  return readGate(`<?php ${after}`) === null ? before + block + after : withBlock(before + after, block)
}
