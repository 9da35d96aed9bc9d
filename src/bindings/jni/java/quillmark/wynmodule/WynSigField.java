package quillmark.wynmodule;

/**
 * The name and the place of a signature field that signing creates.
 */
public class WynSigField extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    public native String getName();

    public native void setName(String name);

    /** The number of the page, from 1. */
    public native int getPage();

    public native void setPage(int page);

    /** The place on the page. All four numbers are zero for an invisible field. */
    public native WynRectF getRectangle();

    public native void setRectangle(WynRectF rectangle);
}
