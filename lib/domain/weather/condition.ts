/**
 * Turns a weather symbol into an icon and a label by looking it up in one ordered table. Numbered
 * symbols are matched by number and worded ones by pattern, and a symbol that fits no row gets a
 * neutral forecast label. The thunderstorm check goes through the same lookup and recognises the
 * row by its icon, so changing that icon in the table alone would silence the check.
 */
interface WeatherCondition {
  icon: string;
  label: string;
}

/** A symbol is "wmo:" with a number, or words run together. Of the words the first row that matches wins. */
const CONDITIONS: readonly (WeatherCondition & { numbers: readonly number[]; words: RegExp })[] = [
  { icon: "cloud-lightning", label: "Гроза", numbers: [95, 96, 99], words: /thunder/ },
  { icon: "cloud-rain-wind", label: "Ливень", numbers: [80, 81, 82], words: /heavyrain|rainshowers/ },
  { icon: "cloud-rain", label: "Дождь", numbers: [51, 53, 55, 56, 57, 61, 63, 65, 66, 67], words: /rain|sleet/ },
  { icon: "snowflake", label: "Снег", numbers: [71, 73, 75, 77, 85, 86], words: /snow/ },
  { icon: "cloud-fog", label: "Туман", numbers: [45, 48], words: /fog/ },
  { icon: "cloud-sun", label: "Переменная облачность", numbers: [1, 2], words: /partlycloudy|fair/ },
  { icon: "cloud", label: "Облачно", numbers: [3], words: /cloudy/ },
  { icon: "sun", label: "Ясно", numbers: [0], words: /clearsky/ },
];

export function condition(symbol: string): WeatherCondition {
  const code = symbol.toLowerCase();
  // A worded symbol gives NaN, which no row lists. A 0 here would make it a clear sky.
  const number = Number(/^wmo:(\d+)$/.exec(code)?.[1]);
  const found = CONDITIONS.find(({ numbers, words }) => numbers.includes(number) || words.test(code));
  return { icon: found?.icon ?? "cloud-sun", label: found?.label ?? "Прогноз" };
}

export function isThunderstorm(symbol: string): boolean {
  return condition(symbol).icon === "cloud-lightning";
}
