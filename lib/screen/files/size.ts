import { once } from "../../once";

const wholes = once(() => new Intl.NumberFormat("ru-RU", { maximumFractionDigits: 0 }));
const tenths = once(() => new Intl.NumberFormat("ru-RU", { maximumFractionDigits: 1 }));

/** «940 Б», «12 КБ», «1,4 МБ». */
export function bytesText(bytes: number): string {
  const inUnits = (power: number) => {
    const amount = Math.max(0, bytes) / 1024 ** power;
    return (power && amount < 10 ? tenths() : wholes()).format(amount);
  };
  if (bytes < 1000) return `${inUnits(0)} Б`;
  if (bytes < 1000 * 1024) return `${inUnits(1)} КБ`;
  return bytes < 1000 * 1024 ** 2 ? `${inUnits(2)} МБ` : `${inUnits(3)} ГБ`;
}
