package quillmark.wynmodule;

/**
 * The alternative names of a certificate. Operations of {@link WynModule} fill this object, but it has no functions
 * that return the names.
 */
public class WynCertAltNames extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();
}
