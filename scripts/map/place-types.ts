/** The map SDK's type codes for the kinds of places that OpenStreetMap knows; the first tag that fits counts. */
const types: [key: string, values: string, code: string][] = [
  ["highway", "bus_stop", "150700"],
  ["amenity", "bus_station", "150400"],
  ["station", "subway light_rail", "150500"],
  ["subway", "yes", "150500"],
  ["railway", "station", "150200"],
  ["public_transport", "station", "150000"],
  ["amenity", "restaurant pub food_court", "050100"],
  ["amenity", "fast_food", "050300"],
  ["amenity", "cafe", "050500"],
  ["amenity", "bar ice_cream", "050700"],
  ["amenity", "pharmacy", "090601"],
  ["amenity", "hospital", "090100"],
  ["amenity", "clinic doctors dentist", "090200"],
  ["healthcare", "*", "090000"],
  ["shop", "car car_repair", "010000"],
  ["amenity", "fuel", "010100"],
  ["amenity", "charging_station", "010000"],
  ["shop", "hairdresser beauty", "071100"],
  ["shop", "laundry", "071500"],
  ["shop", "massage travel_agency", "070000"],
  ["shop", "mall department_store", "060100"],
  ["shop", "convenience", "060200"],
  ["shop", "supermarket", "060400"],
  ["shop", "*", "060000"],
  ["amenity", "bank", "160100"],
  ["amenity", "atm", "160300"],
  ["amenity", "post_office", "070400"],
  ["amenity", "toilets", "200300"],
  ["amenity", "school university college kindergarten", "141200"],
  ["amenity", "library", "140500"],
  ["tourism", "museum gallery", "140100"],
  ["amenity", "police", "130500"],
  ["amenity", "townhall courthouse fire_station community_centre", "130000"],
  ["amenity", "parking", "150900"],
  ["amenity", "cinema theatre", "080600"],
  ["leisure", "fitness_centre sports_centre stadium swimming_pool golf_course", "080100"],
  ["leisure", "park garden", "110100"],
  ["tourism", "hotel hostel guest_house", "100100"],
  ["tourism", "attraction theme_park artwork", "110000"],
  ["amenity", "place_of_worship", "110000"],
  ["office", "government", "130000"],
  ["office", "*", "170000"],
  ["building", "commercial office industrial retail hotel hospital", "120200"],
  ["building", "residential apartments dormitory yes", "120300"],
  ["landuse", "residential", "120300"],
  ["landuse", "retail commercial", "120200"],
  ["place", "square neighbourhood quarter suburb", "190000"],
];

export function placeType(tags: Readonly<Record<string, string>>): string | undefined {
  return types.find(([key, values]) => {
    const value = tags[key];
    return value !== undefined && value !== "no" && (values === "*" || values.split(" ").includes(value));
  })?.[2];
}

/** Few toilets, car parks and cash machines have a name; people look for them all the same. */
const unnamed: Readonly<Record<string, string>> = { "200300": "公共厕所", "150900": "停车场", "160300": "自动取款机" };
export const unnamedPlace = (type = ""): string => unnamed[type] ?? "";

/** A stop bears the name of a street or a village: this tells them apart. */
export function stationWord(type: string, name: string): string {
  if (type === "150700") return "(公交站)";
  return type === "150500" && !name.includes("地铁") ? "(地铁站)" : "";
}
