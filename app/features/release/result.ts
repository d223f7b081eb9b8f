/*
 * Turns the steps and the outcome of a release into markup. `renderResult` draws a finished run,
 * or a hint while there is none, and passes its steps to `timeline`. `pendingSteps` makes a list
 * of the same form for a run that has not answered yet, so that one drawing serves both. The two
 * formatters give short texts for durations and sizes.
 */
import type { Translate } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import type { ReleaseResult, ReleaseStep } from '../../core/updates/release'

/**
 * The keys have to match the ids made in `pendingSteps`. For an id that is missing here,
 * `timeline` takes the step's own label, and failing that the bare id.
 */
const stepLabels = (t: Translate): Record<string, string> => ({
  notes: t('release.step.notes', 'Prepare release notes'),
  'build-web': t('release.step.buildWeb', 'Build web package'),
  'build-desktop': t('release.step.buildDesktop', 'Build desktop installer'),
  'publish-web': t('release.step.publishWeb', 'Publish web package'),
  'publish-desktop': t('release.step.publishDesktop', 'Publish desktop update'),
  'stable-metadata': t('release.step.stableMetadata', 'Persist stable release metadata'),
})

type Look = readonly [icon: string, label: string, pill: string]

/**
 * `satisfies` checks the form of the entries without losing their names, which `timeline` needs
 * for its lookup. A status without an entry, or one that names an inherited property, gets the
 * look of pending.
 */
const statusLooks = (t: Translate) =>
  ({
    ok: ['✓', t('release.stepStatus.ok', 'Done'), 'mw-pill--success'],
    warning: ['⚠', t('release.stepStatus.warning', 'Warning'), 'mw-pill--warning'],
    error: ['✕', t('release.stepStatus.error', 'Failed'), 'mw-pill--danger'],
    skipped: ['⏭', t('release.stepStatus.skipped', 'Skipped'), 'mw-pill--secondary'],
    running: ['…', t('release.stepStatus.running', 'Running'), 'mw-pill--accent'],
    pending: ['·', t('release.stepStatus.pending', 'Pending'), 'mw-pill--secondary'],
  }) as const satisfies Record<string, Look>

/** Rounded before it is split: no minute has 60 seconds. */
export function formatDuration(milliseconds: number): string {
  if (milliseconds < 1000) return `${milliseconds} ms`
  // The limit lies below a full minute because one decimal would round 59,960 ms up to '60.0 s'.
  if (milliseconds < 59_950) return `${(milliseconds / 1000).toFixed(1)} s`
  // 119,600 ms are rounded to 120 seconds first and give '2 min 0 s'; split before rounding they
  // would give 1 minute and 60 seconds.
  const seconds = Math.round(milliseconds / 1000)
  return `${Math.floor(seconds / 60)} min ${seconds % 60} s`
}

const KILOBYTE = 1024
const MEGABYTE = KILOBYTE * KILOBYTE

export function formatSize(bytes = 0): string {
  // No size and a size of zero both give an empty text, which lets the caller leave out the
  // separator.
  if (!bytes) return ''
  // 1,536 bytes give '1.5 KB', and exactly 1,048,576 are already '1.0 MB'.
  return bytes < MEGABYTE ? `${(bytes / KILOBYTE).toFixed(1)} KB` : `${(bytes / MEGABYTE).toFixed(1)} MB`
}

export function timeline(steps: readonly ReleaseStep[], t: Translate): Html {
  const [labels, looks] = [stepLabels(t), statusLooks(t)]
  return html`
    <ol class="release-steps">
      ${steps.map(({ id, label, status, detail, durationMs = 0 }) => {
        const [icon, name, pill] = Object.hasOwn(looks, status) ? looks[status as keyof typeof looks] : looks.pending
        return html`
          <li>
            <span class="release-steps__name">${labels[id] ?? label ?? id}${detail && html`<small class="mw-muted">${detail}</small>`}</span>
            <span class="mw-num mw-muted">${durationMs > 0 && formatDuration(durationMs)}</span>
            <span class="mw-pill ${pill}"><span aria-hidden="true">${icon}</span> ${name}</span>
          </li>`
      })}
    </ol>`
}

/** The steps that a run will take, while it takes them. */
export function pendingSteps(targets: readonly string[], channel: string, isPublishing: boolean): ReleaseStep[] {
  // All builds come before the first publishing. Web and desktop on stable, with publishing, give
  // build-web, build-desktop, publish-web, publish-desktop and stable-metadata, in this order.
  const ids = [
    ...targets.map((target) => `build-${target}`),
    ...(isPublishing ? targets.map((target) => `publish-${target}`) : []),
    ...(channel === 'stable' ? ['stable-metadata'] : []),
  ]
  // Only the notes are marked as running. Nothing here moves the mark on; the list stands until
  // the result replaces it.
  return [{ id: 'notes', status: 'running' }, ...ids.map((id) => ({ id, status: 'pending' }))]
}

export function renderResult(result: ReleaseResult | null, t: Translate): Html {
  if (!result)
    return html`<p class="mw-muted">${t('release.result.empty', 'No release has been run in this session yet.')}</p>`
  const { ok, error, releaseName, version, steps = [], artifacts, published, warnings = [] } = result
  // A result without `ok` counts as a success.
  const hasFailed = ok === false
  const size = formatSize(artifacts?.web?.size)
  // Parts that are missing give undefined and are filtered out. A web package of 2,097,152 bytes
  // reads 'Web package · 2.0 MB', one of unknown size just 'Web package'.
  const chips = [
    artifacts?.web && `${t('release.artifact.web', 'Web package')}${size && ` · ${size}`}`,
    artifacts?.desktop?.installerPath && t('release.artifact.desktop', 'Desktop installer'),
    published?.web && t('release.artifact.webPublished', 'Web published'),
    published?.desktop && t('release.artifact.desktopPublished', 'Desktop published'),
  ].filter(Boolean)
  // The name falls back to the version and then to nothing, the error to a fixed text.
  const headline = hasFailed
    ? t('release.result.error', { error: error || 'unknown error' }, 'Release failed: {error}')
    : t('release.result.ok', { name: releaseName || version || '' }, 'Release {name} completed.')
  return html`
    <p class="mw-alert ${hasFailed ? 'mw-alert--error' : 'mw-alert--success'}">${headline}</p>
    ${steps.length > 0 && timeline(steps, t)}
    ${chips.length > 0 && html`<div class="mw-row">${chips.map((chip) => html`<span class="mw-pill">${chip}</span>`)}</div>`}
    ${warnings.map((warning) => html`<p class="release-warning">⚠ ${warning}</p>`)}
    <details>
      <summary>${t('release.result.raw', 'Raw result (JSON)')}</summary>
      <pre class="release-raw" tabindex="0">${JSON.stringify(result, null, 2)}</pre>
    </details>`
}
