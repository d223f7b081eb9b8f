/**
 * Holds the messages that a check can give, with their level and English text, and collects those
 * of one row or line. A check creates its own findings, calls say with a code whenever something
 * is to be told, and calls result at the end. The level in the table alone decides the outcome:
 * one error makes the status 'error', warnings only set a flag, and infos change neither. The
 * results of many rows or lines can then be counted together.
 */
type Level = 'error' | 'warning' | 'info'

/**
 * Shared by the codes for rows and for the other lines, which keep separate codes but have one
 * wording. Without "as const" the level would widen to string and no longer fit the table's type.
 */
const LICENCE_REQUIRED = ['error', 'Licence number is required.'] as const
/**
 * For the lines that add something to an archer: he may be registered already or come with a row
 * of the same file.
 */
const ARCHER_NOT_FOUND = [
  'error',
  "This licence number was not found among the tournament's archers or the rows in this file.",
] as const
const DIVISION_NOT_FOUND = ['error', 'Division is missing or unknown.'] as const
const CLASS_NOT_FOUND = ['error', 'Class is missing or unknown.'] as const
/**
 * Used both for a row's session and for the one that a face line names, so a change of the text
 * shows in both.
 */
const SESSION_NOT_FOUND = ['error', 'Session does not exist in the current tournament.'] as const

/** What a check says of a row or line; one with an error keeps the whole file from being imported. */
const MESSAGES = {
  license_required: LICENCE_REQUIRED,
  license_not_found: [
    'error',
    'Licence number was not found in the licence base. Provide a family name and given name in the file to create this archer.',
  ],
  license_not_found_using_file_identity: [
    'warning',
    'Licence number was not found in the licence base: the archer will be created from the name, sex and date of birth given in the file.',
  ],
  session_not_found: SESSION_NOT_FOUND,
  division_not_found: DIVISION_NOT_FOUND,
  class_not_found: CLASS_NOT_FOUND,
  class_not_allowed_for_archer: ['error', 'Class is not allowed for this archer.'],
  class_not_for_archer: ['warning', 'This class does not go with the archer’s sex or date of birth.'],
  division_not_allowed_for_archer: ['error', 'Division is not allowed for this class.'],
  club_unknown_without_code: [
    'warning',
    'No club called {name} is known: it will be left out. Give its code to add it.',
  ],
  invalid_birth_date: ['warning', 'This day does not exist: the birth date will be left out.'],
  invalid_boolean_flag: ['error', 'Participation flags must be 0 or 1.'],
  default_flag_applied: ['info', 'Default participation flag value 1 was applied.'],
  target_out_of_range: ['error', 'Target number is out of range for the selected session.'],
  target_position_required: ['error', 'Target position letter is required for this session.'],
  target_position_out_of_range: ['error', 'Target position is not valid for the selected session.'],
  invalid_target_format: ['error', 'Target must look like 12A.'],
  registration_without_target: ['info', 'Registration will be created without a target assignment.'],
  existing_registration_will_be_updated: [
    'warning',
    'Existing registration will be updated: category, participation and place.',
  ],
  existing_registration_unchanged: ['info', 'Registered already, as this row says.'],
  existing_registration_skipped: ['warning', 'Existing registration will be skipped in insert-only mode.'],
  already_in_session: ['warning', 'Already in session {sessions}: this adds a second start.'],
  license_of_several: ['error', 'Row {row} has this licence for {name}. One licence is one person.'],
  license_of_another: ['warning', 'This licence belongs to {name}, who is registered under that name.'],
  duplicate_row_same_archer_same_session: [
    'warning',
    'The same archer appears multiple times for the same session in this file. Last row wins.',
  ],
  target_already_occupied: ['warning', 'Requested target is already occupied by another archer.'],
  target_requested_multiple_times: ['warning', 'Requested target is assigned multiple times inside the import file.'],

  session_directive_invalid_order: ['error', 'Session number must be a positive integer.'],
  session_directive_name_required: ['error', 'Session name is required.'],
  session_directive_invalid_targets: ['error', 'Targets count must be a positive integer.'],
  session_directive_duplicate_order: [
    'warning',
    'This session number is defined more than once in the file. The last one wins.',
  ],
  session_directive_updates_existing: ['warning', 'An existing session will be updated.'],

  team_directive_invalid_slot: ['error', 'Invalid team slot - expected ##TEAM2## or ##TEAM3##.'],
  team_directive_license_required: LICENCE_REQUIRED,
  team_directive_archer_not_found: ARCHER_NOT_FOUND,
  team_directive_code_required: ['error', 'Team code is required.'],
  team_directive_name_required: ['error', 'Team name is required.'],
  team_directive_duplicate_slot: [
    'warning',
    'This archer already has another ##TEAM{slot}## line in this file. The last one wins.',
  ],

  target_directive_license_required: LICENCE_REQUIRED,
  target_directive_archer_not_found: ARCHER_NOT_FOUND,
  target_directive_division_not_found: DIVISION_NOT_FOUND,
  target_directive_class_not_found: CLASS_NOT_FOUND,
  target_directive_invalid_index: ['error', 'Target face index must be a non-negative integer.'],
  target_directive_invalid_session: ['error', 'Session number must be a positive integer when given.'],
  target_directive_session_not_found: SESSION_NOT_FOUND,
  target_directive_no_matching_face: ['error', 'No target face matches this division and class.'],
  target_directive_index_out_of_range: ['error', 'Target face index is out of range for the matching faces.'],
  target_directive_duplicate_scope: [
    'warning',
    'This archer already has another ##TARGET## line for the same scope in this file. The last one wins.',
  ],

  address_directive_license_required: LICENCE_REQUIRED,
  address_directive_archer_not_found: ARCHER_NOT_FOUND,
  address_directive_empty: ['error', 'At least one address field must be filled in.'],

  simple_directive_license_required: LICENCE_REQUIRED,
  simple_directive_archer_not_found: ARCHER_NOT_FOUND,
  simple_directive_value_required: ['error', 'A value is required.'],
  simple_directive_invalid_date: ['error', 'Invalid date format - expected YYYY-MM-DD.'],
  simple_directive_invalid_bool: ['error', 'Value must be 0 or 1.'],
  simple_directive_invalid_email: ['error', 'Invalid email address.'],
  simple_directive_noc_not_found: ['error', 'This club/NOC code was not found in the tournament.'],
  simple_directive_invalid_value: ['error', 'Invalid value.'],
} as const satisfies Record<string, readonly [Level, string]>
/**
 * Taken from the keys of the table, so a new message needs only its entry there, and a misspelt
 * code in a call to say does not compile.
 */
export type MessageCode = keyof typeof MESSAGES

/**
 * One finding in a form that stands alone: the text is already filled in, and code and params let
 * a reader build it anew in other words.
 */
export interface ImportMessage {
  level: Level
  /**
   * This is what to tell messages apart by, as several codes share one text.
   */
  code: MessageCode
  /** In English; screens have a text for each code. */
  message: string
  /** The flag that it is about. */
  field?: string
  /**
   * The values for the names in braces, kept as texts; a row number has to be turned into a string
   * first. Left out when the caller gave none.
   */
  params?: Record<string, string>
}

/** Collects what is said of one row or line. */
export function createFindings() {
  // Belongs to one call of createFindings, so each row or line needs its own; sharing one would
  // mix their errors.
  const messages: ImportMessage[] = []
  // Looks through the messages at the time of the call, so the answer can change with the next
  // say.
  const has = (level: Level) => messages.some((message) => message.level === level)
  // These functions use the variables around them and not "this", so say can be taken out of the
  // object and passed on alone, as the row check does.
  return {
    // Can be called several times with one code: an empty cell in two flag columns gives two
    // messages that differ in their field.
    say(code: MessageCode, { params, ...about }: Pick<ImportMessage, 'field' | 'params'> = {}) {
      const [level, text] = MESSAGES[code]
      // With row "4" and a name, "Row {row} has this licence for {name}." gets both put in. A name
      // in braces without a value becomes empty text instead of staying visible.
      const message = text.replace(/\{(\w+)\}/g, (_, name) => params?.[name] ?? '')
      // Messages keep the order of the calls. The field comes in through the rest of the options,
      // and params is added only if it was given, so that no undefined key appears.
      messages.push({ level, code, message, ...about, ...(params && { params }) })
    },
    has,
    // To be called after the last say: status and hasWarnings are fixed at that moment, while
    // messages is the live list and not a copy. A row can have the status 'error' and warnings at
    // once.
    result: () => ({ status: has('error') ? 'error' : 'ready', hasWarnings: has('warning'), messages }) as const,
  }
}
/**
 * Derived from the function, so helpers that only need say can take the whole object and stay in
 * step with it.
 */
export type Findings = ReturnType<typeof createFindings>
/**
 * The part that checked rows and lines have in common, which is all that counting needs.
 */
export type Checked = ReturnType<Findings['result']>

/** How many of the rows or lines can be imported. */
export const countChecked = (checked: readonly Checked[]) => {
  // Counts rows or lines and not messages: one with three errors adds 1.
  const errors = checked.filter(({ status }) => status === 'error').length
  // Ready and errors add up to the total, but warnings overlap with both. Of five rows, two with
  // errors, one of these also with a warning, and one ready row with a warning give ready 3,
  // warnings 2 and errors 2. An empty list gives zeros.
  return {
    total: checked.length,
    ready: checked.length - errors,
    warnings: checked.filter(({ hasWarnings }) => hasWarnings).length,
    errors,
  }
}
