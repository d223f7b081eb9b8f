/*
 * Builds a long list of sample clubs for a combobox by crossing each country's forms of name with
 * its towns, fifteen times over. France alone gives 5 forms × 22 towns × 15 = 1650 options. The
 * index keeps the values distinct; in the labels the first club bears no number and index 1 shows
 * as 2.
 */
import type { Option } from '../../core/ui/form/combobox'

/**
 * Splits on a comma and exactly one space. The French towns run over two source lines joined by a
 * backslash, and the second starts at the margin because indentation would become part of
 * "Quimper".
 */
const list = (names: string) => names.split(', ')

/** How clubs are called, by country, and the towns that they stand in. */
const COUNTRIES: Record<string, { forms: string[]; towns: string[] }> = {
  FRA: {
    forms: list('Arc Club de, Compagnie d’Arc de, Les Archers de, Francs Archers de, Arc Loisir de'),
    towns: list(
      'Aix, Bourges, Cœuvres, Dijon, Étampes, Fréjus, Gap, Hyères, Issoire, Joué, Laon, Mâcon, Nîmes, Oyonnax, Pau, \
Quimper, Riom, Saint-Étienne, Tours, Uzès, Vannes, Yvetot',
    ),
  },
  GER: {
    forms: list('Bogenfreunde, Bogensportclub, Schützenverein, Bogenschützen'),
    towns: list('Birkenau, Düren, Fürth, Gießen, Köln, Lörrach, Münster, Nürnberg, Tübingen, Würzburg'),
  },
  DEN: {
    forms: list('Bueskyttere, Bueskytteklub'),
    towns: list('Ærø, Køge, Løgstør, Næstved, Ringkøbing, Sønderborg'),
  },
  POL: { forms: list('Klub Łuczniczy, Łucznik'), towns: list('Białystok, Gdańsk, Kraków, Łódź, Poznań, Żywiec') },
  GRE: { forms: list('Τοξοβολία'), towns: list('Αθήνα, Θεσσαλονίκη, Ηράκλειο, Πάτρα') },
  UKR: { forms: list('Клуб лучників'), towns: list('Київ, Львів, Одеса, Харків') },
  JPN: { forms: list('アーチェリークラブ'), towns: list('京都, 大阪, 札幌, 東京') },
}

/** About as many as a federation has. */
export const CLUBS: Option[] = Object.entries(COUNTRIES).flatMap(([country, { forms, towns }]) =>
  forms.flatMap((form) =>
    towns.flatMap((town) =>
      Array.from({ length: 15 }, (_, index) => ({
        value: `${country}-${form}-${town}-${index}`,
        label: index ? `${form} ${town} ${index + 1}` : `${form} ${town}`,
        note: country,
      })),
    ),
  ),
)
