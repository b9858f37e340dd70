// Where a photographer's one unconfirmed check and one unconfirmed sale lie on the device. The sign-in page needs to know it
// too, without the cabinet.

export const CHECK_INTENTS = "tarkel:check:pending:";
export const SALE_INTENTS = "tarkel:addon-sale:pending:";
