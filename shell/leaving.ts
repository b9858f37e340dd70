/** The two ways out of the page. A test replaces them, or it would end there. */
export const leaving = {
  forLogin: () => location.replace("/login"),
  reload: () => location.reload(),
};
