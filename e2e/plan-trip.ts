/** In the page, on the navigation tab: asks for a trip by bus at an hour when buses run. */
export async function planTrip() {
  const headers = { "Content-Type": "application/json" };
  await window.phone!.platform.fetch("/local/clock", {
    method: "POST",
    headers,
    body: JSON.stringify({ time: "10:05" }),
  });
  // The way begins where the app believes the phone to be.
  const address = () => document.querySelector("[aria-label=我的位置]")?.previousElementSibling?.textContent;
  const pause = () => new Promise((resolve) => setTimeout(resolve, 50));
  while (!address() || address() === "正在获取地址") await pause();
  const before = address();
  window.phone!.setPosition({ latitude: 31.195, longitude: 120.115 });
  while (address() === before) await pause();
  window.phone!.openLink("kestrova://navigation?action=calculate_routes&destination=远山超市&journey_type=transit");
}
