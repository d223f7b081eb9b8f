export { rowOf } from '../../app/core/db/rows'
