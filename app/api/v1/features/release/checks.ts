/*
 * Judges whether a release can be built and reports the result as a list of checks. Blocking
 * checks state requirements, and the build route refuses to go on while one of them fails, whereas
 * facts merely inform. The caller supplies the configuration, release, exclusion rules and scan,
 * and the rest is read from the folders under dist. Running the checks may create the folder for
 * builds.
 */
import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { releaseInfoFile } from '../../../../core/node/release'
import type { ReleaseScan } from '../../../../core/node/releases/release-files'
import { buildsFolder, type ReleaseDescription } from '../../../../core/node/releases/release-package'
import { compareVersions } from '../../../../core/updates/versions'
import type { ReleaseConfig } from '../../config/config'

/** Something that a release needs, or that is good to know of it. */
interface Check {
  key: string
  label: string
  ok: boolean
  /**
   * Worded the same whether the check passes or not, so ok has to be read along with it.
   */
  message: string
  /**
   * The build route stops at a check that has this set and ok unset.
   */
  blocking: boolean
  severity?: 'info' | 'warning'
  details?: readonly string[]
}

/**
 * Turns release_builds_dir into Release Builds Dir, so a key needs no label of its own.
 */
const labelOf = (key: string) => key.replaceAll('_', ' ').replace(/\b[a-z]/g, (letter) => letter.toUpperCase())

const blocking = (key: string, ok: boolean, message: string): Check => ({
  key,
  label: labelOf(key),
  ok,
  message,
  blocking: true,
})
/**
 * What is passed as more is spread last and so replaces the defaults, as the severity of the
 * forbidden files does.
 */
const fact = (key: string, ok: boolean, message: string, more: Partial<Check> = {}): Check => ({
  key,
  label: labelOf(key),
  ok,
  message,
  blocking: false,
  severity: 'info',
  ...more,
})

/**
 * Accepts 0.2.17, but neither 1.2 nor 1.2.3-beta, since the pattern covers the whole text.
 */
const isFullVersion = (version: string) => /^\d+\.\d+\.\d+$/.test(version)

function canHold(folder: string) {
  try {
    // With recursive set, an existing folder is no error, so the check can be repeated. It tests
    // by doing, and the folder stays.
    mkdirSync(folder, { recursive: true })
    return true
  } catch {
    return false
  }
}

function builtFiles(dist: string, version: string) {
  const folder = join(buildsFolder(dist), version)
  // The version becomes part of a path, so its form is tested before the folder is read. An empty
  // version, for example, would otherwise list the folder of all builds.
  return isFullVersion(version) && existsSync(folder) ? readdirSync(folder) : []
}

interface Checked {
  dist: string
  config: ReleaseConfig
  release: ReleaseDescription
  rules: readonly string[]
  scan: ReleaseScan
  /** The version that the new one has to exceed. */
  running?: string
}

/** All that a release is asked for, in the order in which whoever makes one reads it. */
export function checkRelease({ dist, config, release, rules, scan, running }: Checked): Check[] {
  const { version, notes } = release
  const { forbiddenMatches, includedCount } = scan
  const folder = join(dist, 'marwen')
  const built = builtFiles(dist, version)
  // Forbidden files raise the severity but do not block here. The build itself refuses those it
  // would pack.
  const severity = forbiddenMatches.length ? 'warning' : 'info'
  // A token or address of blanks counts as missing, and neither value is put into the list.
  // Without a running version the comparison is left out entirely, as when the installed release
  // is merely described. With 0.2.16 running, 0.2.17 passes and 0.2.16 does not, because an equal
  // version is not greater.
  return [
    blocking('release_enabled', config.enabled === true, 'Release tooling is enabled in app.local'),
    blocking('ziparchive', true, 'ZIP archive support is available'),
    blocking('version_format', isFullVersion(version), 'Version must follow x.y.z'),
    blocking('notes', notes.length > 0, 'At least one release note is required'),
    blocking('root_marwen', existsSync(folder), 'marwen source folder exists'),
    blocking('publish_token', Boolean(config.publishToken?.trim()), 'Publish token is configured'),
    blocking('publish_url', Boolean(config.updatePublishUrl?.trim()), 'Update publish URL is configured'),
    blocking('required_release_meta', existsSync(releaseInfoFile(folder)), 'app/config/release-info.json exists'),
    fact('forbidden_files', !forbiddenMatches.length, 'No forbidden release files are present in source tree', {
      severity,
      details: forbiddenMatches,
    }),
    blocking('included_files', includedCount > 0, 'At least one release file is selected by include rules'),
    blocking('excluded_files', rules.length > 0, 'Release exclusion rules loaded'),
    blocking('release_builds_dir', canHold(buildsFolder(dist)), 'release-builds folder is available'),
    ...(running === undefined
      ? []
      : [
          blocking(
            'version_bump',
            compareVersions(version, running) > 0,
            'Target version must be greater than current version',
          ),
        ]),
    fact('build_stage_known', built.includes('build.json'), 'A build already exists for this version'),
    fact(
      'package_known',
      built.some((name) => name.endsWith('.zip')),
      'A package already exists for this version',
    ),
  ]
}
