/*
 * Offers a small built-in list of cities for the search by name. The text table is parsed once
 * when the module loads, and `citiesLike` filters the result for each query.
 */
import type { City } from '@/settings/system/weather/useCitySearch'

/** Columns: name, state, country, latitude, longitude. */
const table = `
Ljubljana, , SI, 46.0511, 14.5051
Maribor, , SI, 46.5547, 15.6467
Koper, , SI, 45.5469, 13.7294
Celje, , SI, 46.2309, 15.2604
Zagreb, , HR, 45.8131, 15.9772
Split, , HR, 43.5089, 16.4392
Vienna, , AT, 48.2084, 16.3725
Graz, , AT, 47.0709, 15.4383
Salzburg, , AT, 47.7994, 13.044
Berlin, , DE, 52.517, 13.3889
Hamburg, , DE, 53.55, 10.0
Munich, , DE, 48.1371, 11.5754
Frankfurt, Hesse, DE, 50.1106, 8.6821
Zurich, , CH, 47.3745, 8.541
Bern, , CH, 46.9484, 7.4521
Rome, , IT, 41.8933, 12.4829
Milan, , IT, 45.4642, 9.1896
Trieste, , IT, 45.6496, 13.7772
Paris, , FR, 48.8589, 2.32
Lyon, , FR, 45.7578, 4.832
Madrid, , ES, 40.4167, -3.7036
Barcelona, , ES, 41.3829, 2.1774
London, England, GB, 51.5073, -0.1276
Edinburgh, Scotland, GB, 55.9533, -3.1884
Amsterdam, , NL, 52.3728, 4.8936
Brussels, , BE, 50.8466, 4.3517
Stockholm, , SE, 59.3251, 18.0711
New York, New York, US, 40.7127, -74.006
Paris, Texas, US, 33.6618, -95.5555
Portland, Oregon, US, 45.5202, -122.6742
Portland, Maine, US, 43.6573, -70.2587
London, Ontario, CA, 42.9834, -81.233
Montreal, Quebec, CA, 45.5019, -73.5674
Tokyo, , JP, 35.6769, 139.7639
Sydney, New South Wales, AU, -33.8698, 151.2083
Melbourne, Victoria, AU, -37.8142, 144.9632
`

const cities = table
  .trim()
  .split('\n')
  .map((line): City => {
    // The separator is a comma with a space, so `Koper, , SI` yields an empty state, which becomes
    // undefined below. A new row needs this exact spacing to keep its columns in place.
    const [name = '', state, country = '', lat, lon] = line.split(', ')
    return { name, state: state || undefined, country, lat: Number(lat), lon: Number(lon) }
  })

/**
 * Compares only the start of the name, ignoring case: `par` finds Paris in France and in Texas. A
 * blank query returns the whole table.
 */
export const citiesLike = (query: string): City[] =>
  cities.filter(({ name }) => name.toLowerCase().startsWith(query.trim().toLowerCase()))
