package quillmark.wynmodule;

/**
 * How the signed document is protected and arranged. A new object changes neither.
 */
public class WynOutputInfo extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    /** The name of the setting. */
    public native String getName();

    public native void setName(String name);

    /** 1: optimise the document for the web. */
    public native int getLinearizeFlags();

    public native void setLinearizeFlags(int linearizeFlags);

    /**
     * The sum of what is permitted. 4: print; 8: modify; 16: copy; 32: annotate; 256: fill in forms;
     * 512: accessibility; 1024: assemble; 2048: print in high quality. -3904: nothing.
     */
    public native int getUserAccessFlag();

    public native void setUserAccessFlag(int userAccessFlag);

    /** 0: none; 1: passwords; 2: certificates. */
    public native int getEncryptionType();

    public native void setEncryptionType(int encryptionType);

    /** Has no effect, but is kept with the settings: the kind of protection follows from the document. */
    public native int getEncryptionLength();

    public native void setEncryptionLength(int encryptionLength);

    /** Has no effect, but is kept with the settings. */
    public native int getRevision();

    public native void setRevision(int revision);

    /**
     * The password that opens the document. PDF uses only its first 32 characters. When one of these isn't in
     * PDFDocEncoding, such as a Japanese character, PDF uses only the first 32 bytes.
     */
    public native String getUserPassword();

    public native void setUserPassword(String userPassword);

    /** The password that permits everything. Its length has the same limits. */
    public native String getOwnerPassword();

    public native void setOwnerPassword(String ownerPassword);

    public native int getCertsNum();

    /** A copy of a recipient; it cannot be written back. Callers rely on it. */
    public native WynEncryptionCert getCerts(int index);

    /** Replaces the recipients by this number of new ones. */
    public native void allocCerts(int count);

    public native void freeCerts();
}
