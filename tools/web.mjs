/*
 * Starts the web edition by handing its name to runEdition.
 */
import { runEdition } from './edition.mjs'

runEdition('web')
