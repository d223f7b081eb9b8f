import { isRealDay } from '../../days'
import { folded } from '../../db/folded'
import type { Translator } from '../../i18n/i18n'
import type { ExtraFact } from '../registrations/extra-facts'
import type { Registration } from '../registrations/registration'
import type { MessageCode } from './import-messages'
import type { SimpleKind } from './simple-kinds'

/** A fact about an archer that an import file says in lines of its own. */
interface SimpleFact {
  label(i18n: Translator): string
  /** What people call the sheet that holds such lines in a workbook. */
  sheets: readonly string[]
  /** The line of the template: one of its archers, and the value. */
  example: readonly [licence: string, value: string]
  /** What is said of a value that cannot be right. */
  refusal?(value: string, clubCodes: ReadonlySet<string>): MessageCode | false
  /** A line without a value takes away what is stored. */
  isOptional?: true
  /** Among the facts that an entry has no column for, or how it is written there; `read` gives what an export has to say. */
  stored: ExtraFact | Column
}
interface Column {
  write(entry: Registration, value: string, clubOf: (code: string) => number): void
  read?(entry: Registration): string
}

/** The archers of the template. */
export const [FIRST, SECOND, THIRD] = ['0123456A', '0234567B', '0345678C'] as const

const refusedCode = (text: string) => !/^[\w.-]+$/.test(text) && 'simple_directive_invalid_value'

export const SIMPLE_FACTS: Readonly<Record<SimpleKind, SimpleFact>> = {
  DOB: {
    label: ({ t }) => t('registrations.import.simpleDirectives.kind.DOB', 'DOB'),
    sheets: ['dob', 'birthdate', 'birth date', 'date de naissance', 'naissance'],
    example: [FIRST, '1990-05-14'],
    refusal: (text) => !isRealDay(text) && 'simple_directive_invalid_date',
    stored: {
      write(entry, day) {
        entry.EnDob = day
      },
    },
  },
  SUBCLASS: {
    label: ({ t }) => t('registrations.import.simpleDirectives.kind.SUBCLASS', 'Subclass'),
    sheets: ['subclass', 'sub class', 'sousclasse', 'sous-classe', 'sous classe'],
    example: [THIRD, 'ADAPTED'],
    refusal: refusedCode,
    stored: {
      write(entry, code) {
        entry.EnSubClass = code
      },
    },
  },
  WHEELCHAIR: {
    label: ({ t }) => t('registrations.import.simpleDirectives.kind.WHEELCHAIR', 'Wheelchair'),
    sheets: ['wheelchair', 'fauteuil'],
    example: [THIRD, '1'],
    refusal: (text) => !/^[01]$/.test(text) && 'simple_directive_invalid_bool',
    stored: {
      write(entry, flag) {
        entry.EnWChair = Number(flag)
      },
      read: ({ EnWChair }) => (EnWChair ? '1' : ''),
    },
  },
  NOC: {
    label: ({ t }) => t('registrations.import.simpleDirectives.kind.NOC', 'Club/NOC'),
    sheets: ['noc', 'club'],
    example: [FIRST, 'ABC'],
    refusal: (code, clubCodes) => !clubCodes.has(folded(code)) && 'simple_directive_noc_not_found',
    stored: {
      write(entry, code, clubOf) {
        entry.EnCountry = clubOf(code)
      },
    },
  },
  EMAIL: {
    label: ({ t }) => t('registrations.import.simpleDirectives.kind.EMAIL', 'Email'),
    sheets: ['email', 'e-mail', 'mail', 'courriel'],
    example: [FIRST, 'luc.martel@example.org'],
    refusal: (text) => !/^[\w.#+-]+@[\w.-]+$/.test(text) && 'simple_directive_invalid_email',
    stored: 'email',
  },
  CAPTION: {
    label: ({ t }) => t('registrations.import.simpleDirectives.kind.CAPTION', 'Caption'),
    sheets: ['caption', 'dossard'],
    example: [FIRST, 'C1'],
    stored: 'caption',
  },
  PHOTONAME: {
    label: ({ t }) => t('registrations.import.simpleDirectives.kind.PHOTONAME', 'Photo name'),
    sheets: ['photoname', 'photo name', 'photo'],
    example: [FIRST, `${FIRST}.jpg`],
    stored: 'photoName',
  },
  EXTRAS: {
    label: ({ t }) => t('registrations.import.simpleDirectives.kind.EXTRAS', 'Extras'),
    sheets: ['extras', 'extra'],
    example: [FIRST, 'VIP'],
    refusal: refusedCode,
    stored: 'extras',
  },
  'ID-OC': {
    label: ({ t }) => t('registrations.import.simpleDirectives.kind.ID-OC', 'Local federation id'),
    sheets: ['idoc', 'id-oc', 'localid', 'local id', 'id local'],
    example: [FIRST, 'CVL-0042'],
    refusal: refusedCode,
    isOptional: true,
    stored: 'localBib',
  },
}
