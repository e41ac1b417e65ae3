import { print } from "./print.ts";

/** What a service is registered under: its class, or a key for an interface. */
export type ServiceKey<T> =
  (abstract new (...args: never[]) => T) | { readonly serviceName: string; readonly type?: T };

/** Gives a service, and builds it when nobody has asked for it before. */
export type GetService = <T>(key: ServiceKey<T>) => T;

export function serviceKey<T>(serviceName: string): ServiceKey<T> {
  return { serviceName };
}

function nameOf(key: ServiceKey<unknown>) {
  return typeof key === "function" ? key.name : key.serviceName;
}

/** The long-lived services. Each is built when somebody first asks for it, and lives as long as the process. */
export class ServiceRegistry {
  private factories = new Map<ServiceKey<unknown>, (get: GetService) => unknown>();
  private instances = new Map<ServiceKey<unknown>, unknown>();
  private building = new Set<ServiceKey<unknown>>();

  registerLazySingleton = <T>(key: ServiceKey<T>, factory: (get: GetService) => T) => {
    if (this.factories.has(key)) throw new Error(`${nameOf(key)} is registered already`);
    this.factories.set(key, factory);
  };

  has(key: ServiceKey<unknown>) {
    return this.factories.has(key);
  }

  resolve: GetService = <T>(key: ServiceKey<T>): T => {
    if (this.instances.has(key)) return this.instances.get(key) as T;
    const factory = this.factories.get(key);
    if (!factory) throw new Error(`${nameOf(key)} is not registered`);
    if (this.building.has(key)) throw new Error(`${nameOf(key)} needs itself to be built`);
    this.building.add(key);
    print(() => `🔧 创建 ${nameOf(key)} 实例`);
    try {
      const instance = factory(this.resolve);
      this.instances.set(key, instance);
      return instance as T;
    } finally {
      this.building.delete(key);
    }
  };
}
