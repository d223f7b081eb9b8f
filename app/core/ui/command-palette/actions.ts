/*
 * Lists the shortcuts that lead straight to a screen, or to one tab, dialog or action in it. Each
 * entry is plain data: it says where to go, who may be offered it and which words find it, and
 * does nothing by itself. What happens on arrival is up to the screen, which has to know the query
 * in the path; `takeAction`, for instance, reads `action` from the address and then removes it. A
 * path without a query just opens its screen. An entry therefore depends on texts under its name,
 * on a screen's id and on a query that this screen understands, and has to change together with
 * them.
 */
import type { Operation } from '../../engine/operations/declare'
import { tournamentOperations } from '../../engine/tournaments/tournament.operations'

/** A way straight to something that a screen does, with the words by which organisers look for it. */
interface CommandAction {
  /** Ends the key of its label, and with `Description` behind it that of its description. */
  name: string
  /** The screen reads the query to open the tab, dialog or action that it names. */
  path: string
  /** The id of that screen: who may not open it is not offered the action. */
  screen: string
  /** Nor is whoever may not ask for this. */
  operation?: Operation
  /** Accents and the ends of words do not matter. */
  keywords: string
}

/**
 * Names are unique here, but paths are not: `openResults` and `viewRanking` both lead to
 * "/results" and differ in their texts and keywords, so a path cannot identify an entry. Nor can
 * the screen be read off the path: `createTournament` goes to "/tournaments", yet its screen is
 * "tournament". It is also the one entry with an operation; for the others, access to the screen
 * decides. Keywords mix French and English, so that a word of either language can find an entry
 * whatever language its label is shown in; a new entry needs both to be found as easily.
 */
export const COMMAND_ACTIONS: CommandAction[] = [
  {
    name: 'createTournament',
    path: '/tournaments?mode=create',
    screen: 'tournament',
    operation: tournamentOperations.createFromRulePack,
    keywords: 'create new créer nouveau tournoi discipline wa fita beursault tae',
  },
  {
    name: 'configureSessions',
    path: '/tournament?view=planning',
    screen: 'tournament',
    keywords: 'sessions départs créneau planning planificateur archers cibles par session',
  },
  {
    name: 'importArchersDatabase',
    path: '/archers?action=import',
    screen: 'archers',
    keywords: 'ffta base fédérale licence license import national annuaire',
  },
  {
    name: 'addRegistration',
    path: '/registrations?action=add',
    screen: 'registrations',
    keywords: 'add register inscription inscrire archer participant licence license',
  },
  {
    name: 'importRegistrations',
    path: '/registrations?action=import',
    screen: 'registrations',
    keywords: 'import csv xlsx ffta licence license participants inscriptions',
  },
  {
    name: 'participationFlags',
    path: '/registrations',
    screen: 'registrations',
    keywords: 'participation flags épreuve classement individuel équipe mixte tir',
  },
  {
    name: 'printLists',
    path: '/registrations?action=print-lists',
    screen: 'registrations',
    keywords: 'greffe liste des inscrits contrôle du matériel commissaires pdf print imprimer',
  },
  {
    name: 'openField',
    path: '/field',
    screen: 'field',
    keywords: 'targets cibles assignment affectation répartition plan de tir',
  },
  {
    name: 'openResults',
    path: '/results',
    screen: 'results',
    keywords: 'scores qualification résultat saisie saisir volée',
  },
  {
    name: 'viewRanking',
    path: '/results',
    screen: 'results',
    keywords: 'classement ranking podium palmarès live',
  },
  {
    name: 'scoreSheets',
    path: '/results?action=export-scoresheets',
    screen: 'results',
    keywords: 'printing score sheets feuilles de marque pdf imprimer',
  },
  {
    name: 'fftaResults',
    path: '/results?action=export-ffta',
    screen: 'results',
    keywords: 'ffta federation fédération résultats fichier txt export transmettre envoyer ligue comité',
  },
  {
    name: 'roundRobinConfig',
    path: '/round-robin?tab=config',
    screen: 'round-robin',
    keywords: 'round robin poules groupes équipes configuration',
  },
  {
    name: 'roundRobinScoring',
    path: '/round-robin?tab=scoring',
    screen: 'round-robin',
    keywords: 'round robin poules matchs score saisie',
  },
  {
    name: 'roundRobinStandings',
    path: '/round-robin?tab=standings',
    screen: 'round-robin',
    keywords: 'round robin poules classement standings départage',
  },
  {
    name: 'openFinals',
    path: '/finals',
    screen: 'finals',
    keywords: 'phases finales tableau bracket podium match',
  },
  {
    name: 'openLeague',
    path: '/league',
    screen: 'league',
    keywords: 'ligue league manche coupe classement par équipe',
  },
  {
    name: 'openLive',
    path: '/live',
    screen: 'live',
    keywords: 'direct diffusion live streaming public affichage',
  },
  {
    name: 'openDevices',
    path: '/devices',
    screen: 'devices',
    keywords: 'appareils scorekeeper isk phone mobile tablette qr',
  },
  {
    name: 'openZedazIre',
    path: '/zedazire',
    screen: 'zedazire',
    keywords: 'mobile tablette scan scoring qr',
  },
  {
    name: 'openDocumentation',
    path: '/documentation',
    screen: 'documentation',
    keywords: 'aide help guide tutoriel comment faire manuel',
  },
  {
    name: 'appearanceSettings',
    path: '/settings?section=appearance',
    screen: 'settings',
    keywords: 'theme apparence density densité text font police taille accessibility accessibilité',
  },
  {
    name: 'backupSettings',
    path: '/settings?section=backup',
    screen: 'settings',
    keywords: 'backup restore restauration sauvegarde database bdd',
  },
]
