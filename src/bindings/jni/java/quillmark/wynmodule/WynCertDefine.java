package quillmark.wynmodule;

import java.io.InputStream;

/**
 * Where a certificate comes from.
 */
public class WynCertDefine extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    /** The SHA-1 fingerprint, in hexadecimal, of a certificate in the user's store. */
    public native String getFingerPrint();

    public native void setFingerPrint(String fingerPrint);

    /** A PKCS#12 file for a signer, a certificate file for a recipient. */
    public native String getFilePath();

    public native void setFilePath(String filePath);

    public native String getPkcs12Passwd();

    public native void setPkcs12Passwd(String pkcs12Passwd);

    /** Takes a certificate in DER. Returns 0, or -491 when the stream can't be read completely. */
    public native int setX509Data(InputStream certificate);
}
