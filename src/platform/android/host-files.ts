/** What the host has copied for the page: it lies under an address of the page's own until it is fetched. */
export type HostFile = { readonly address: string; readonly name: string };

export async function fetchHostFile({ address }: HostFile) {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`The host's file can't be read: ${response.status}`);
  return response.blob();
}
