/**
 * Holds French names from which sample archers and clubs can be put together. Splitting at comma
 * and space keeps "DE LA TOUR" whole.
 */
const list = (names: string) => names.split(', ')

export const FAMILY_NAMES = list(
  `ANDRE, BAILLY, BARBIER, BERTRAND, BLANCHARD, BONNET, BOUCHER, CARPENTIER, CHEVALLIER, COLLET, DA SILVA, \
DE LA TOUR, DELAUNAY, DUMONT, DUPRÉ, FAURE, FONTAINE, GAILLARD, GIRAUD, GUÉRIN, HENRY, HUBERT, JACQUET, KLEIN, \
LACROIX, LE GALL, L'HOSTIS, LECLERC, LEMOINE, MARCHAND, MEUNIER, MOREL, NGUYEN, OLIVIER, PERRIN, PICHON, RENAUD`,
)

/**
 * Accents and hyphens are part of the sample.
 */
export const WOMEN = list(
  'Agathe, Anaïs, Camille, Chloé, Clémence, Élodie, Émilie, Inès, Jeanne, Julie, Léa, Lou, Marie-Claude, Sophie, Zoé',
)
export const MEN = list(
  'Adrien, Antoine, Baptiste, Bernard, Clément, Didier, Émile, François, Gaël, Hugo, Jean-Luc, Jérôme, Lucas, Théo',
)

/** A club is named by one of these and its town. */
export const CLUBS = list("Arc Club d', Compagnie d'Arc d', Les Archers d', Les Francs Archers d', Arc Loisir d'")
/**
 * Each begins with a vowel or Y, because the club names end in "d'": "Arc Club d'" and "Albi" make
 * "Arc Club d'Albi".
 */
export const TOWNS = list(
  'Albi, Amboise, Angers, Annecy, Antibes, Arles, Arras, Aubagne, Auch, Auray, Aurillac, Autun, Auxerre, Avignon, \
Avranches, Étampes, Évreux, Issoire, Issoudun, Istres, Orange, Orléans, Orthez, Oullins, Oyonnax, Ussel, Uzès, Yvetot',
)
