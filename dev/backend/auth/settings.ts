/** Seconds between two codes to one address. */
export const RESEND_SECONDS = 60

/** How long a mailed code or a code from an outside provider can be used. */
export const CODE_SECONDS = 3600
export const PROVIDER_CODE_SECONDS = 300

/** How long a used refresh token still works, in case a client refreshes twice at the same time. */
export const REFRESH_REUSE_SECONDS = 10

export const CHALLENGE_SECONDS = 300

/** Hosted projects ask for a captcha; `BACKEND_CAPTCHA=off` leaves it out. */
export const captchaRequired = () => process.env.BACKEND_CAPTCHA !== 'off'
