/*
 * Draws the tab in which the announcer looks up one archer: a search field, and below it either
 * the hits or the card of the chosen archer with facts and matches. Buttons only carry an archer
 * id in data-archer; the click handler of the speaker view stores it as view.archerId and has the
 * tab drawn again. The id 0 stands for nobody chosen.
 */
import { type ArcherMatch, archerCard, categoryLabel, searchArchers } from '../../core/engine/day/announcer'
import { phaseName } from '../../core/engine/finals/round-names'
import { irmMark } from '../../core/engine/ranking/irm'
import type { Translate } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import { searchField } from '../../core/ui/search-field'
import { howWon } from './finals-tab'
import type { SpeakerViewModel } from './speaker.vm'

function renderMatch(match: ArcherMatch, t: Translate): Html {
  const { event, own, opponent } = match
  const name = opponent.name || '—'
  const text = opponent.club
    ? t('speaker.against', { name, club: opponent.club }, 'against {name} ({club})')
    : t('speaker.againstAlone', { name }, 'against {name}')
  // A mark for an irregular result takes the place of the points.
  const pointsOf = ({ irm, score }: typeof own) => irmMark(irm) || score
  const how = howWon(match, t)
  // While neither side has won, the first column stays blank. The score needs a real opponent, one
  // with an id above 0.
  return html`
    <li class="speaker-row">
      <span class="speaker-rank">${own.win ? '✓' : opponent.win ? '✕' : ''}</span>
      <span class="mw-list__text">
        <span class="mw-list__title">${phaseName(match, t)} · ${event}</span>
        <span class="mw-list__note">${text}${how && ` · ${how}`}</span>
      </span>
      ${opponent.id > 0 && html`<span class="speaker-score">${pointsOf(own)} – ${pointsOf(opponent)}</span>`}
    </li>`
}

function renderCard(card: NonNullable<ReturnType<typeof archerCard>>, t: Translate): Html {
  const { name, club, target, classRank: rank, honours, score, irm, matches } = card
  // The qualification fact takes the first that applies: the mark, then rank with points, then
  // points alone, then a dash. Rank 3 with 540 points reads 'Ranked 3, 540 points'; without a rank
  // it is just 540. Honours of 0 add no line.
  const facts = [
    [t('speaker.club', 'Club'), club],
    [t('speaker.category', 'Category'), categoryLabel(card)],
    [t('speaker.target2', 'Target'), target || '—'],
    [
      t('speaker.qualif', 'Qualification'),
      irmMark(irm) || (rank ? t('speaker.rankScore', { rank, score }, 'Ranked {rank}, {score} points') : score || '—'),
    ],
    ...(honours ? [[t('beursault.honours', 'Honours'), honours]] : []),
  ]
  // The last button sends 0, which drops the choice but keeps the search text, so the former hits
  // come back.
  return html`
    <section class="mw-card speaker-archer">
      <h2>${name}</h2>
      <dl>${facts.map(([term, fact]) => html`<div><dt class="mw-muted">${term}</dt><dd>${fact}</dd></div>`)}</dl>
      ${
        matches.length > 0 &&
        html`<h3>${t('speaker.matches', 'Matches')}</h3>
          <ol class="mw-list">${matches.map((match) => renderMatch(match, t))}</ol>`
      }
      <button class="mw-btn mw-btn--secondary" type="button" data-archer="0">${t('speaker.otherArcher', 'Another archer')}</button>
    </section>`
}

export function renderArcherTab(vm: SpeakerViewModel): Html {
  const { t } = vm.i18n
  const { participants, events, schedule } = vm.state
  const { search, archerId } = vm.view
  const card = archerCard(archerId, participants, events, schedule)
  // A card hides these hits. Typing in the search field resets the chosen id, which brings them
  // back.
  const hits = searchArchers(participants, search)
  return html`
    ${searchField(t('speaker.search', 'Find an archer'), search, t('speaker.searchPlaceholder', 'Name, club or licence'))}
    ${
      card
        ? renderCard(card, t)
        : hits.length > 0 &&
          html`
          <div class="mw-card mw-card--flush mw-list">
            ${hits.map(
              (archer) => html`
                <button class="mw-list__item" type="button" data-archer="${archer.id}">
                  <span class="mw-list__text"><span class="mw-list__title">${archer.name}</span><span class="mw-list__note">${[archer.club, categoryLabel(archer)].filter(Boolean).join(' · ')}</span></span>
                </button>`,
            )}
          </div>`
    }`
}
