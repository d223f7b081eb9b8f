/*
 * Turns a competition's rules into the files of a set and saves them as a zip. The inputs are the
 * form, the rules that `load` reads and, optionally, the manifest of an earlier export; from them
 * `rebuild` derives errors, files and preview. Whoever writes to the form directly has to call
 * `rebuild` afterwards, because `download` saves what was built last and not what the form says
 * now.
 */
import { localDay } from '../../../core/days'
import { failureText } from '../../../core/i18n/failures'
import type { I18n } from '../../../core/i18n/i18n'
import { createForm } from '../../../core/ui/form/form'
import { saveFile } from '../../../core/ui/save-file'
import { buildZip } from '../../../core/zip'
import type { RuleTables } from '../domain/rule-tables'
import { buildSetFiles } from '../domain/set-exporter'
import {
  addRuleToManifest,
  buildRuleEntry,
  parseSetManifest,
  type SetManifest,
  validateSetCode,
} from '../domain/set-manifest'

/**
 * The files are texts by their path within the zip, such as `MWCLUB/marwen-set.json`.
 */
interface BuiltSet {
  manifest: SetManifest
  files: Record<string, string>
}

/**
 * "t-2027" becomes "MWT2027". The prefix makes sure that the code starts with a letter, even where
 * the competition's begins with a digit, and the cut keeps it within 12 characters.
 */
export const defaultSetCode = (competitionCode = '') =>
  `MW${competitionCode.toUpperCase().replace(/[^A-Z0-9]/g, '')}`.slice(0, 12)

/**
 * Only the part of the module's context that the export needs, so a test can pass a small object.
 */
interface Competition {
  i18n: I18n
  data: { tournament: { getRuleTables(): Promise<RuleTables | null> } }
}

/** Makes of the selected competition's rules a folder that Ianseo installs. */
export function createSetExport({ i18n, data }: Competition) {
  const { t } = i18n
  const form = createForm({ id: 'ianseo-set', i18n, values: { code: '', label: '', ruleLabel: '' } })
  const state = {
    isReading: false,
    /** The competition's rules; null without one. */
    tables: null as RuleTables | null,
    /** An earlier export, which the rules are added to. */
    base: undefined as SetManifest | undefined,
    baseName: '',
    /** None while the set has no code that Ianseo could use. */
    set: undefined as BuiltSet | undefined,
    /** The file that is shown. */
    preview: '',
    error: '',
  }

  // An empty object means that the code can be used.
  function check({ code }: { code: string }): { code?: string } {
    const checked = validateSetCode(code)
    if (checked.ok) return {}
    return {
      code:
        checked.reason === 'reserved'
          ? t('ianseoSets.export.errors.reserved', 'This code is already used by a federation set shipped with Ianseo.')
          : t('ianseoSets.export.errors.code', 'Set code: 2 to 12 capital letters or digits, starting with a letter.'),
    }
  }

  // Gives undefined without rules or without a usable code, and throws when the rules cannot be
  // turned into an entry. The code comes from the validation, not from the form, so "mwsal" is
  // built as "MWSAL".
  function build({ tables, base }: typeof state): BuiltSet | undefined {
    const { label, ruleLabel } = form.values
    const { ok, code } = validateSetCode(form.values.code)
    if (!tables || !ok) return undefined
    const rule = buildRuleEntry(tables, { setCode: code, label: ruleLabel, exportedAt: localDay() })
    const manifest = addRuleToManifest(base, rule, { setCode: code, label })
    return { manifest, files: buildSetFiles(manifest) }
  }

  /** Makes the files anew after a change of what they are made of. */
  function rebuild() {
    form.errors = check(form.values)
    // Cleared before the build, so that a build that throws leaves no outdated files to download.
    Object.assign(state, { set: undefined, error: '' })
    try {
      state.set = build(state)
    } catch (error) {
      console.warn('[ianseo-sets] export failed', error)
      state.error = t('ianseoSets.export.errors.failed', 'These rules cannot be exported: the competition has no type.')
    }
    const paths = Object.keys(state.set?.files ?? {})
    // The shown file stays as long as its path exists. A new code renames the folder and with it
    // every path, and then the first rule script is shown.
    if (!paths.includes(state.preview)) state.preview = paths.find((path) => path.includes('/Rule_')) ?? ''
  }

  return {
    form,
    state,
    check,
    rebuild,

    /** Reads the competition's rules as they are now; what was typed stays. */
    async load() {
      Object.assign(state, { isReading: true, error: '' })
      try {
        state.tables = await data.tournament.getRuleTables()
      } catch (error) {
        // Without rules the method ends below, so `rebuild` does not wipe this error.
        Object.assign(state, { tables: null, error: failureText(error, i18n) })
      }
      state.isReading = false
      if (!state.tables) return
      const { ToCode, ToName, ToTypeSubRule } = state.tables.Tournament
      const { code, label, ruleLabel } = form.values
      // Only empty fields are filled in, so a label that was typed survives another `load`, while
      // one that was cleared gets the competition's name again.
      form.values = {
        code: code || defaultSetCode(ToCode),
        label: label || ToName || '',
        ruleLabel: ruleLabel || ToName || ToTypeSubRule || '',
      }
      rebuild()
    },

    /** Adds the rules to a set that was exported earlier. */
    setBaseManifest(text: string, fileName: string) {
      const base = parseSetManifest(text)
      if (!base) {
        state.error = t('ianseoSets.export.errors.base', 'This file is not a marwen-set.json from an earlier export.')
        return
      }
      Object.assign(state, { base, baseName: fileName })
      // The rules go into the earlier set, so its code and label replace what was typed; the label
      // of the rule stays.
      form.values = { ...form.values, code: base.code, label: base.label }
      rebuild()
    },

    clearBaseManifest() {
      Object.assign(state, { base: undefined, baseName: '' })
      rebuild()
    },

    download() {
      if (!state.set) return
      const { manifest, files } = state.set
      saveFile({ name: `ianseo-set-${manifest.code}.zip`, type: 'application/zip', bytes: buildZip(files) })
    },
  }
}
export type SetExport = ReturnType<typeof createSetExport>
