// Stays Russian: the wording of papers that are signed in it, whatever the language of the interface.

export interface Particulars {
  /**
   * The forms insert these texts exactly as they are, so dates and phones must arrive already
   * worded for print.
   */
  name: string;
  city: string;
  today: string;
  phone: string;
  birthDate: string;
  role: string;
  /** A field of the request, or a line to fill in. */
  detail(field: string): string;
  /**
   * Stands wherever the papers leave something to be written by hand: the customer, a period, a
   * sum, a signature. One paper repeats it several times, so it must suit all of these.
   */
  blank: string;
}

/**
 * Plain text, one entry a line. Clause numbers are part of the text, and the file name carries no
 * extension.
 */
export interface Paper {
  fileName: string;
  title: string;
  lines: string[];
}

/**
 * Shared by all three forms. `detail` is taken off the object and called on its own, so whoever
 * supplies it must not rely on `this`.
 */
function identityLines({ name, birthDate, phone, detail }: Particulars): string[] {
  return [
    `${name}, дата рождения: ${birthDate}`,
    `Паспорт: ${detail("passport")}, выдан: ${detail("passport_issued")}`,
    `Адрес регистрации: ${detail("registration")}`,
    `Адрес проживания: ${detail("address")}`,
    `Телефон: ${phone}`,
  ];
}

/**
 * Ends with the signatures, so it has to come last in a form.
 */
function partiesLines(person: Particulars): string[] {
  const { name, detail, blank } = person;
  return [
    "Исполнитель:",
    ...identityLines(person),
    `ИНН: ${detail("inn")}`,
    `Банковские реквизиты: ${detail("bank_details")}`,
    `Заказчик ${blank}          Исполнитель ${blank} / ${name}`,
  ];
}

/**
 * Each form is a function, so nothing is worded until a person is given. The `Record` type makes
 * the compiler demand a form for every key.
 */
export const FORMS: Record<"gph" | "act" | "permission", (person: Particulars) => Paper> = {
  // Clause 3 ties payment to an act, which is the paper that `act` makes. The numbers are typed by
  // hand, so a clause put in between means renumbering those after it.
  gph: (person) => ({
    fileName: "Договор ГПХ",
    title: "Договор возмездного оказания услуг",
    lines: [
      `г. ${person.city}, ${person.today}`,
      `${person.blank} (Заказчик) и ${person.name} (Исполнитель) заключили настоящий договор.`,
      `1. Исполнитель оказывает услуги по заданию Заказчика. Вид услуг: ${person.role}.`,
      "2. Место и время оказания услуг стороны согласуют перед каждым выходом.",
      "3. Вознаграждение рассчитывается по итогам выходов и выплачивается на основании акта.",
      "4. Исполнитель бережно обращается с переданной техникой и возвращает её по требованию Заказчика.",
      "5. Договор действует со дня подписания. Каждая сторона вправе отказаться от него, письменно уведомив другую.",
      ...partiesLines(person),
    ],
  }),
  // The period and the cost are no part of `Particulars`, so they stay blank here.
  act: (person) => ({
    fileName: "Акт",
    title: "Акт об оказании услуг",
    lines: [
      `г. ${person.city}, ${person.today}`,
      `${person.name} (Исполнитель) сдаёт, а ${person.blank} (Заказчик) принимает услуги. Вид услуг: ${person.role}.`,
      `Период: с ${person.blank} по ${person.blank}`,
      `Стоимость услуг: ${person.blank}`,
      "Услуги оказаны полностью и в срок. Стороны не имеют претензий друг к другу.",
      ...partiesLines(person),
    ],
  }),
  // Here the signer is the representative, who appears only as a blank, while `person` is the
  // child. The identity lines, their phone included, are therefore the child's, and the
  // representative's phone comes from a request field of its own. With no payment in it, the paper
  // leaves out `partiesLines`.
  permission: (person) => ({
    fileName: "Разрешение",
    title: "Согласие законного представителя",
    lines: [
      `г. ${person.city}, ${person.today}`,
      `Я, ${person.blank}, даю согласие на то, чтобы мой ребёнок (подопечный) оказывал услуги в свободное от учёбы время. Вид услуг: ${person.role}.`,
      ...identityLines(person),
      `Телефон представителя: ${person.detail("guardian_phone")}`,
      `Подпись ${person.blank}`,
    ],
  }),
};
