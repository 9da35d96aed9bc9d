package quillmark.wynmodule;

/**
 * The certificate to sign with, and what a visible signature shows. An object of this class also opens documents that
 * are protected for the owners of certificates. The key must then be in the user's store, and the fingerprint names it.
 * A PKCS#12 file doesn't open these documents.
 */
public class WynCertInfo extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    /** The name of the setting. */
    public native String getName();

    public native void setName(String name);

    public native WynCertDefine getCertDefine();

    public native void setCertDefine(WynCertDefine certDefine);

    /** 1: none; 2: the signer's name; 3: an image; 4: a page of a PDF file. */
    public native int getGraphicType();

    public native void setGraphicType(int graphicType);

    /** The file of the image or page. */
    public native String getFilePath();

    public native void setFilePath(String filePath);

    /**
     * The sum of the texts to show.
     * 1: name; 2: date; 4: reason; 8: location; 16: issuer; 32: label; 64: logo.
     */
    public native int getTextFlag();

    public native void setTextFlag(int textFlag);
}
