/** A failure of the login side with a message for the user. */
export class AuthException extends Error {
  override name = "AuthException";
}

/** The service no longer knows the token. */
export class TokenInvalidException extends AuthException {
  override name = "TokenInvalidException";
}
