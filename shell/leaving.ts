/** The two ways out of the page, apart from the rest so that a test can stay where it is. */

export const leaveForLogin = () => location.replace("/login");

export const reloadPage = () => location.reload();
