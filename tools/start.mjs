/*
 * Starts the desktop edition by passing its name to runEdition.
 */
import { runEdition } from './edition.mjs'

runEdition('desktop')
