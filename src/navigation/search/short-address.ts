const plainCity = (city: string | undefined) => (city ?? "").replaceAll("市", "");

/** Without what the user knows: their own city, and every province. */
export function shortAddress(address: string, placeCity: string | undefined, userCity: string | undefined) {
  const inProvince = /^(.+?省)(.+)$/.exec(address)?.[2] ?? address;
  const [, city = "", inCity = inProvince] = /^(.+?市)(.+)$/.exec(inProvince) ?? [];
  const [, district = "", street = inCity] = /^(.+?[区县])(.*)$/.exec(inCity) ?? [];
  const [here, there] = [plainCity(userCity), plainCity(city || placeCity)];
  const isOwnCity = here !== "" && there !== "" && (here.includes(there) || there.includes(here));
  return (isOwnCity ? district + street : city + district + street) || address;
}
