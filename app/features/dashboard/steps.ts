/*
 * Turns a step of the tournament journey into what the dashboard prints for it. displayOf takes
 * the step's key, looks up the matching function in a table and calls it with the translator and
 * the step's count, which yields icon, route and two translated texts. getStepStateLabel stands
 * apart from that table and words the state alone. Nothing is kept between calls, so the texts
 * follow the translator passed in.
 */
import planningIcon from 'lucide-static/icons/calendar-days.svg?raw'
import exportIcon from 'lucide-static/icons/download.svg?raw'
import scoresIcon from 'lucide-static/icons/flag.svg?raw'
import registrationsIcon from 'lucide-static/icons/id-card.svg?raw'
import officialsIcon from 'lucide-static/icons/scale.svg?raw'
import configurationIcon from 'lucide-static/icons/sliders-horizontal.svg?raw'
import fieldIcon from 'lucide-static/icons/target.svg?raw'
import finalsIcon from 'lucide-static/icons/trophy.svg?raw'
import type { JourneyStep, StepKey, StepState } from '../../core/engine/tournaments/journey'
import type { Translate } from '../../core/i18n/i18n'

interface StepDisplay {
  /**
   * SVG source text and not an address, since the imports end in ?raw; it has to be put into the
   * page as markup.
   */
  icon: string
  /** The screen on which the step is done. */
  route: string
  title: string
  detail: string
}

/** What the screen shows of the journey's steps. */
const displays: Record<StepKey, (t: Translate, count: JourneyStep['count']) => StepDisplay> = {
  // Entries are functions, so their texts are translated at each call and not once when the module
  // loads.
  configuration: (t) => ({
    icon: configurationIcon,
    route: '/tournament',
    title: t('dashboard.journey.configurationTitle', 'Tournament configuration'),
    detail: t('dashboard.journey.configurationDetail', 'Tournament identity and base settings.'),
  }),
  registrations: (t) => ({
    icon: registrationsIcon,
    route: '/registrations',
    title: t('dashboard.journey.registrationsTitle', 'Registrations'),
    detail: t('dashboard.journey.registrationsDetail', 'Create or import competitors.'),
  }),
  planning: (t) => ({
    icon: planningIcon,
    route: '/tournament?view=planning',
    title: t('dashboard.journey.planningTitle', 'Planning'),
    detail: t('dashboard.journey.planningDetail', 'Sessions and shooting capacity.'),
  }),
  officials: (t) => ({
    icon: officialsIcon,
    route: '/tournament?view=officials',
    title: t('dashboard.journey.officialsTitle', 'Responsible judge'),
    detail: t('dashboard.journey.officialsDetail', 'One responsible judge must be set.'),
  }),
  field: (t) => ({
    icon: fieldIcon,
    route: '/field',
    title: t('dashboard.journey.fieldTitle', 'Target assignment'),
    detail: t('dashboard.journey.fieldDetail', 'Prepare target placement.'),
  }),
  // A count picks the sentence with figures: { done: 3, total: 48 } reads "3 of 48 archers have a
  // score." The test is on the count as a whole, so zero done still takes that sentence.
  scores: (t, count) => ({
    icon: scoresIcon,
    route: '/results',
    title: t('dashboard.journey.scoresTitle', 'Score entry'),
    detail: count
      ? t('dashboard.journey.scoresDetail', count, '{done} of {total} archers have a score.')
      : t('dashboard.journey.scoresDetailEmpty', 'Enter the qualification scores, on paper sheets or tablets.'),
  }),
  finals: (t, count) => ({
    icon: finalsIcon,
    route: '/finals',
    title: t('dashboard.journey.finalsTitle', 'Finals'),
    detail: count
      ? t('dashboard.journey.finalsDetail', count, '{done} of {total} brackets finished.')
      : t('dashboard.journey.finalsDetailEmpty', 'Draw the brackets once qualification is over.'),
  }),
  // Shares its route with scores, so a route does not identify a step; the key does.
  results: (t) => ({
    icon: exportIcon,
    route: '/results',
    title: t('dashboard.journey.resultsTitle', 'Results and export'),
    detail: t('dashboard.journey.resultsDetail', 'Rankings, printouts and the federation results file.'),
  }),
}

export const displayOf = ({ key, count }: JourneyStep, t: Translate) => displays[key](t, count)

/**
 * All four labels are translated on each call before one is picked.
 */
export const getStepStateLabel = (state: StepState, t: Translate) =>
  ({
    done: t('dashboard.state.done', 'Done'),
    current: t('dashboard.state.current', 'Current'),
    alert: t('dashboard.state.alert', 'Action required'),
    future: t('dashboard.state.future', 'Upcoming'),
  })[state]
