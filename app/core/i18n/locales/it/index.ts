/** All texts but those that come first, one file an area. */
const areas = import.meta.glob<Record<string, string>>(['./*.json', '!./first.json'], {
  eager: true,
  import: 'default',
})

export default Object.assign({}, ...Object.values(areas)) as Record<string, string>
