package com.kestrova.app;

/** Methods that are newer than the framework jar, on classes that the jar has. The checks don't see these calls. */
final class Newer {
    private Newer() {}

    static Object call(Class<?> owner, String name, Object on) { return call(owner, name, on, new Class<?>[0]); }

    static Object call(Class<?> owner, String name, Object on, Class<?>[] kinds, Object... arguments) {
        try {
            return owner.getMethod(name, kinds).invoke(on, arguments);
        } catch (java.lang.reflect.InvocationTargetException e) {
            if (e.getCause() instanceof RuntimeException) throw (RuntimeException) e.getCause();
            throw new IllegalStateException(name, e.getCause());
        } catch (ReflectiveOperationException e) {
            throw new IllegalStateException(name, e);
        }
    }
}
