package quillmark.wynmodule;

/**
 * A signature field to make.
 */
public class WynSigField extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    public native String getName();

    public native void setName(String name);

    /** From 1. */
    public native int getPage();

    public native void setPage(int page);

    /** All zero: invisible. */
    public native WynRectF getRectangle();

    public native void setRectangle(WynRectF rectangle);
}
