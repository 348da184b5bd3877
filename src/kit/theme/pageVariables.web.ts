/**
 * Sets each variable on the root element; names left out keep their earlier value.
 */
export function setPageVariables(variables: Readonly<Record<string, string>>): void {
  for (const [name, value] of Object.entries(variables)) document.documentElement.style.setProperty(name, value);
}
