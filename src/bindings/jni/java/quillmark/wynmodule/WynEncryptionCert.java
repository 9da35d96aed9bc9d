package quillmark.wynmodule;

/**
 * A recipient of a document that is protected for the owners of certificates.
 */
public class WynEncryptionCert extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    public native WynCertDefine getCertDefine();

    public native void setCertDefine(WynCertDefine certDefine);

    /** Whether the permissions of this recipient are restricted. False: the recipient may do everything. */
    public native boolean getUapUse();

    public native void setUapUse(boolean uapUse);

    /**
     * The sum of what is permitted. 4: print; 8: modify; 16: copy; 32: annotate; 256: fill in forms;
     * 512: accessibility; 1024: assemble; 2048: print in high quality. -3904: nothing.
     */
    public native int getUserAccessPermissions();

    public native void setUserAccessPermissions(int userAccessPermissions);
}
