import { isApprover, isManagement, type Right } from "../ground/rights";

/** As the page shows the centre: to administrators, unless the account itself says more or less. */
export const seesCentre: Right = (account) => {
  const { can_view_all, can_view_audit, is_admin } = account.rights;
  return isManagement(account) && (can_view_all === true || (can_view_audit ?? is_admin) === true);
};

const isObserver: Right = ({ rights }) => rights.read_only_admin === true;

export const decidesCases: Right = (account) => isApprover(account) && !isObserver(account);
/** Those who cannot decide explain to those who can. */
export const submitsReviews: Right = (account) => seesCentre(account) && !isApprover(account) && !isObserver(account);
