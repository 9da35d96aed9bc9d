package quillmark.wynmodule;

/**
 * A list of names.
 */
public class WynNamesSet extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    public native int getSize();

    /** The name at an index, which counts from 0. */
    public native String getName(int index);

    /** The first index of the name. Throws a {@link WynModuleException} when it is not there. Callers rely on it. */
    public native int findName(String name);
}
