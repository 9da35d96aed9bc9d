package quillmark.wynmodule;

/**
 * What a signature says and looks like. A getter that returns an object returns a copy. After you have changed the
 * copy, pass it to the setter.
 */
public class WynSignInfo extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    /** The name of the setting. */
    public native String getName();

    public native void setName(String name);

    /** 0: field only. 1, 3, 5: approval with SHA-1, SHA-256, SHA-512. 2, 4, 6: certification with the same digests. */
    public native int getSignType();

    public native void setSignType(int signType);

    /** What may change after a certification. 1: nothing; 2: forms; 3: forms and annotations. */
    public native int getMdpPermissionType();

    public native void setMdpPermissionType(int mdpPermissionType);

    /** The field to make when the call names none. */
    public native WynSigField getSigField();

    public native void setSigField(WynSigField sigField);

    /** 0: invisible; 1: visible; 2: an image on the page. */
    public native int getAppearanceType();

    public native void setAppearanceType(int appearanceType);

    /** 1: the certificates of the signer's chain go into the signature. */
    public native int getAddCert();

    public native void setAddCert(int addCert);

    public native String getReason();

    public native void setReason(String reason);

    public native String getLocation();

    public native void setLocation(String location);

    public native String getContactInfo();

    public native void setContactInfo(String contactInfo);

    /** 0: no time stamp. 1, 2: from an RFC 3161 server, with SHA-1 or SHA-512. 10, 11: from commercial services. */
    public native int getTimestampType();

    public native void setTimestampType(int timestampType);

    public native String getTimestampUrl();

    public native void setTimestampUrl(String timestampUrl);

    public native String getTimestampUserId();

    public native void setTimestampUserId(String timestampUserId);

    public native String getTimestampPasswd();

    public native void setTimestampPasswd(String timestampPasswd);
}
