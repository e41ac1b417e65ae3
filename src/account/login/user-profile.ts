import * as z from "zod/mini";
import { printed } from "../../core/printed-form.ts";

/** Any plain value in its text form: some services send ids as numbers. */
export const textForm = z.pipe(
  z.nullish(z.union([z.string(), z.number(), z.boolean()])),
  z.transform((value) => (value === null || value === undefined ? undefined : String(value))),
);

const date = z.pipe(
  z.nullish(z.string()),
  z.transform((text, context) => {
    if (text === null || text === undefined) return undefined;
    const read = new Date(text);
    if (Number.isNaN(read.getTime())) context.issues.push({ code: "custom", message: "Invalid date", input: text });
    return read;
  }),
);

const storedProfile = z.object({
  user_id: textForm,
  username: textForm,
  email: textForm,
  phone: textForm,
  avatar: textForm,
  nickname: textForm,
  extra_data: z.nullish(z.record(z.string(), z.unknown())),
  created_at: date,
  updated_at: date,
});

/** The logged-in user. */
export type UserProfile = {
  readonly userId?: string | undefined;
  readonly username?: string | undefined;
  readonly email?: string | undefined;
  /** Masked, whichever way the user logged in. */
  readonly phone?: string | undefined;
  readonly avatar?: string | undefined;
  readonly nickname?: string | undefined;
  readonly extraData?: Readonly<Record<string, unknown>> | undefined;
  readonly createdAt?: Date | undefined;
  readonly updatedAt?: Date | undefined;
};

export function userProfileFromJson(json: unknown): UserProfile {
  const { user_id, extra_data, created_at, updated_at, ...same } = storedProfile.parse(json);
  return {
    userId: user_id,
    ...same,
    extraData: extra_data ?? undefined,
    createdAt: created_at,
    updatedAt: updated_at,
  };
}

/** To be written as JSON, which leaves out what is absent. */
export function userProfileToJson(profile: UserProfile) {
  return {
    user_id: profile.userId,
    username: profile.username,
    email: profile.email,
    phone: profile.phone,
    avatar: profile.avatar,
    nickname: profile.nickname,
    extra_data: profile.extraData,
    created_at: profile.createdAt?.toISOString(),
    updated_at: profile.updatedAt?.toISOString(),
  };
}

export const printUserProfile = ({ userId, username, email }: UserProfile) =>
  `UserProfile(userId: ${printed(userId)}, username: ${printed(username)}, email: ${printed(email)})`;
