import type { SignInState } from "../../core/user/auth-states.ts";
import { defaultNavigationConfig } from "../../core/configuration/navigation-config.ts";
import { ShownPart } from "../../core/shown.ts";
import { Listeners } from "../../platform/listeners.ts";
import type { PreferenceValue } from "../../platform/stores/preferences.ts";
import { pause } from "../../platform/waiting/pause.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import { place, type Metres } from "../guidance/way/test-way.ts";
import { ProximityAlertService } from "./proximity-alert-service.ts";
import type { ProximityAlert } from "./proximity-alert.ts";

/** A place so many metres east and north of where a walk begins. */
export const target = (name: string, at: Metres): ProximityAlert => ({
  id: `B${name}`,
  name,
  ...place(at),
  createdAt: new Date(0),
  currentStage: "none",
});

/** For tests: somebody with reminders on a street, whose app can end and start again. What was stored stays. */
export function createWalkWithAlerts(stored = new Map<string, PreferenceValue>()) {
  const locations = new Listeners<LocationData>();
  const users = new Listeners<SignInState>();
  const app = new ShownPart();
  app.set(true);
  const phone = { isLocating: false, lastLocation: undefined as LocationData | undefined, trouble: undefined };
  const authStates = { currentState: undefined as SignInState | undefined, onAuthState: users.add };
  const heard: string[] = [];
  const vibrations: number[] = [];
  const vibrate = (seconds: number) => async () => {
    vibrations.push(seconds);
    await pause(seconds * 1000);
  };
  /** What waits for its turn to be said. Nothing waits unless a test makes it. */
  let waiting: (() => void)[] | undefined;
  /** Where the ways lead that the map finds. */
  const wayEnd: { at: Metres | undefined } = { at: undefined };
  const calculateWalkingRoutes = async () => (wayEnd.at ? [{ polyline: [place(wayEnd.at)] } as never] : []);
  const alerts = new ProximityAlertService({
    map: { calculateWalkingRoutes },
    preferences: {
      getText: async (key) => stored.get(key) as string | undefined,
      set: async (key, value) => void stored.set(key, value),
      remove: async (key) => void stored.delete(key),
    },
    provider: Object.assign(phone, {
      onLocation: locations.add,
      setLocationReminderActive: (isActive: boolean) => void (phone.isLocating = isActive),
    }),
    authStates,
    app,
    config: { getConfigDomain: () => defaultNavigationConfig as never },
    createVoice: () => ({
      speakWhatHolds: (_, textNow) => {
        const say = () => {
          const text = textNow();
          if (text) heard.push(text);
        };
        if (waiting) waiting.push(say);
        else say();
      },
      stopNavigationSpeech: async () => void (waiting &&= []),
    }),
    createVibration: () => ({
      enabled: true,
      strongVibrateOneSecond: vibrate(1),
      strongVibrateThreeSeconds: vibrate(3),
    }),
  });
  const signIn = (userId: string | undefined) => {
    authStates.currentState = userId
      ? { status: "authenticated", userProfile: { userId } }
      : { status: "unauthenticated" };
    users.tell(authStates.currentState);
  };
  signIn("ming");
  void alerts.initProximityAlerts();
  alerts.startProximityListening();
  return {
    alerts,
    app,
    phone,
    stored,
    vibrations,
    signIn,
    wayEnd,
    /** What was said since one last looked. */
    heard: () => heard.splice(0),
    isBusySpeaking: (isBusy: boolean) => {
      const last = waiting ?? [];
      waiting = isBusy ? last : undefined;
      if (!isBusy) for (const say of last) say();
    },
    at: (at: Metres, { accuracy = 5, age = 0 } = {}) => {
      const { latitude: lat, longitude: lng } = place(at);
      const location = { lat, lng, accuracy, altitude: 0, speed: 1, bearing: 0, timestamp: Date.now() - age };
      phone.lastLocation = { ...location, mode: "gps", gpsValid: true };
      locations.tell(phone.lastLocation);
    },
  };
}
