import { expect, onTestFinished, test, vi } from "vitest";
import type { SignInState } from "../../core/user/auth-states.ts";
import { toHdImagePath, toThumbnailImagePath } from "../messages/image-file-variants.ts";
import { Listeners } from "../../platform/listeners.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import { AppFileRepository } from "./app-file-repository.ts";

const signedIn = (userId: string): SignInState => ({ status: "authenticated", userProfile: { userId } });

async function openRepository(currentState?: SignInState) {
  const { files } = (await createTestPhone()).platform;
  const states = new Listeners<SignInState>();
  const repository = new AppFileRepository(files, { currentState, onAuthState: (listener) => states.add(listener) });
  const make = async (name: string) => {
    const path = `${files.temporaryDirectory}/${name}`;
    await files.write(path, name);
    return path;
  };
  return { files, repository, make, signIn: (state: SignInState) => states.tell(state) };
}

test("photos are filed by user, kind and day; who isn't signed in has a folder, too", async () => {
  vi.useFakeTimers({ now: new Date(2024, 2, 7, 12), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { files, repository, make, signIn } = await openRepository(signedIn("a.b"));
  const source = await make("1.jpg");
  const time = Date.now();
  expect(await repository.moveFileToDirectory("lookout", source)).toBe(
    `/documents/users/a.b/image/lookout/2024/03/07/file_${time}.jpg`,
  );
  expect(files.exists(source)).toBe(false);
  signIn(signedIn("a_b"));
  expect(await repository.moveFileToDirectory("card", await make("scan"))).toMatch(
    /^\/documents\/users\/a_b\/image\/card\/2024\/03\/07\/file_\d+$/,
  );
  signIn({ status: "unauthenticated" });
  expect(repository.categoryDirectory("ocr")).toBe("/documents/users/default/image/ocr/2024/03/07");
  expect(await repository.moveFileToDirectory("ocr", source)).toBeUndefined();
});

test("photos of one moment don't replace each other, nor what an earlier start has left", async () => {
  vi.useFakeTimers({ now: 1_712_345_678_901, toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { files, repository, make } = await openRepository(signedIn("ming"));
  await files.write(`${repository.categoryDirectory("lookout")}/file_1712345678902.jpg`, "old");
  const sources = await Promise.all(["1.jpg", "2.jpg", "3.jpg"].map(make));
  const filed = await Promise.all(sources.map((source) => repository.moveFileToDirectory("lookout", source)));
  expect(filed.map((path) => path?.slice(-8))).toEqual(["8901.jpg", "8903.jpg", "8904.jpg"]);
  expect(await Promise.all(filed.map((path) => files.readText(path!)))).toEqual(["1.jpg", "2.jpg", "3.jpg"]);
});

test.each([
  ["/a/photo.jpg", "/a/photo_hd.jpg", "/a/photo_thumb.jpg"],
  ["/a/photo.jpg.jpg", "/a/photo_hd.jpg_hd.jpg", "/a/photo_thumb.jpg_thumb.jpg"],
  ["/a.b/photo.png", "/a.b/photo_hd.jpg", "/a.b/photo_thumb.jpg"],
  ["/a.b/photo", "/a.b/photo_hd.jpg", "/a.b/photo_thumb.jpg"],
])("no copy of %s has its name", (path, hd, thumbnail) => {
  expect([toHdImagePath(path), toThumbnailImagePath(path)]).toEqual([hd, thumbnail]);
});
