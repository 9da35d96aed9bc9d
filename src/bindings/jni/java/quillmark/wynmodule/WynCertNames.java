package quillmark.wynmodule;

/**
 * Names and validity of a certificate. Texts that the certificate lacks are empty.
 */
public class WynCertNames extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    /** The SHA-1 fingerprint in hexadecimal. */
    public native String getFingerPrint();

    public native String getSerial();

    public native String getIssuerCN();

    public native String getIssuerOU();

    public native String getIssuerO();

    public native String getIssuer();

    public native String getSubjectCN();

    public native String getSubjectOU();

    public native String getSubjectO();

    public native String getSubject();

    public native String getNotBefore();

    public native String getNotAfter();

    /** Always empty. */
    public native String getOption();
}
