package quillmark.wynmodule;

/**
 * Two corners (ax, ay) and (bx, by) on a page, in points from its lower left corner.
 */
public class WynRectF extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    public native float getAx();

    public native void setAx(float ax);

    public native float getAy();

    public native void setAy(float ay);

    public native float getBx();

    public native void setBx(float bx);

    public native float getBy();

    public native void setBy(float by);
}
