package quillmark.wynmodule;

/**
 * The alternative names of a certificate, filled by operations of {@link WynModule}.
 */
public class WynCertAltNames extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();
}
