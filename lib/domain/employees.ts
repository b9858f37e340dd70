/** The form of an employee's baseline. A client queues an edit only on the form that it knows. */
export const EMPLOYEE_CONTRACT = 19;

/** In the order in which a manager's form offers them. */
export const AUTUMN_STATUS_LABELS = { stay: "Остаётся", leaving: "Уходит", undecided: "Не определился" } as const;

export const AUTUMN_DAYS = ["mon", "tue", "wed", "thu", "fri", "sat", "sun"] as const;
