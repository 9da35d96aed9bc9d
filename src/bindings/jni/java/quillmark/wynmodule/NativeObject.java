package quillmark.wynmodule;

/**
 * A Java object that owns an object of the library libwynmodulev1jni.so. close() gives its memory back at once;
 * otherwise the garbage collector does so later.
 */
abstract class NativeObject implements AutoCloseable {
    static {
        System.loadLibrary("wynmodulev1jni");
    }

    private long m_obj;  // the address; the library reads and writes it

    NativeObject() {
        init();
    }

    // Makes the native object. This isn't public, since a second call would lose the first object.
    abstract void init();

    /**
     * Frees the native object. Getters, setters and operations that are called later throw a
     * {@link WynModuleException} with the code -2002.
     */
    public abstract void terminateSub();

    /** Does the same as {@code terminateSub()}; a second call does nothing. */
    @Override
    public void close() {
        try {
            if (m_obj != 0) {
                terminateSub();
            }
        } catch (WynModuleException exception) {
            // Another thread has closed the object meanwhile.
        }
    }

    // Frees the objects that getters return, since nobody closes these. A Cleaner can't do that: the library gives
    // them another native object after their constructor has run.
    @Override
    @SuppressWarnings({"deprecation", "removal"})
    protected void finalize() {
        close();
    }
}
