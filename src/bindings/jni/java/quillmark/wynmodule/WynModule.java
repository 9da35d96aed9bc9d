package quillmark.wynmodule;

import java.io.InputStream;
import java.io.OutputStream;

/**
 * Signs, time-stamps, inspects and verifies PDF documents.
 *
 * A document is read from its stream until the stream ends. Streams stay open. An operation that returns a number
 * below 0 has failed, {@link #getErrorMessage} tells why, and what the output received is to be discarded.
 * An operation also fails when a stream throws an exception. Without an output stream, an operation that writes throws
 * a {@link WynModuleException}.
 *
 * Signatures are counted by versions, from 1 for the oldest; fields by their place in the form, from 1.
 * {@code password} and {@code key} open a protected document and may be null.
 *
 * {@code flags} say how certificates are checked, as a sum. 1: ask about revocation; 2: keep revocation lists;
 * 4: the root must be trusted; 8: judge at the time of signing; 16: no LDAP; 65536: use the stored flags instead (see
 * {@link #getDefaultCertFlag}).
 *
 * Several threads may use one module at the same time. {@link #getErrorMessage}, {@link #getErrorReason} and
 * {@link #getWarning} then tell about the operation that ended last, which may be another thread's.
 */
public class WynModule extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    public native String getVersion();

    /** Why the last operation failed, in the user's language; empty after a success. */
    public native String getErrorMessage();

    /** Why exactly the last operation failed, in an English sentence; mostly empty. */
    public native String getErrorReason();

    /**
     * What the user should know about the document that the last operation wrote, such as that the input was cut off.
     * English sentences; mostly empty.
     */
    public native String getWarning();

    // --- settings

    /**
     * Reads the user's settings. Only {@link #getErrorMessage} tells whether that went well. Callers rely on it. After a
     * file that can't be read, all operations that write fail until settings can be loaded.
     */
    public native void load();

    /** Reads the settings of a file. */
    public native void loadSetting(String path);

    public native WynNamesSet getSignNames();

    /** The name of the chosen setting. */
    public native String getSignSelectName();

    /** A copy of the setting; default values when no setting has that name. Callers rely on it. */
    public native WynSignInfo getSignInfo(String name);

    public native WynNamesSet getCertNames();

    public native String getCertSelectName();

    public native WynCertInfo getCertInfo(String name);

    public native WynNamesSet getOutputNames();

    public native String getOutputSelectName();

    public native WynOutputInfo getOutputInfo(String name);

    /** The stored flags for verifying, or for signing. */
    public native int getDefaultCertFlag(boolean verify);

    // --- sign

    /**
     * Makes the field {@code field}, signs the field {@code fieldName}, and applies the output setting. When
     * {@code fieldCount} is 0, makes the field that {@code signInfo} describes, if this field has a name. Without
     * {@code fieldName}, the new field is signed. Nothing is signed when {@code signInfo} is null or has the sign
     * type 0.
     *
     * @param fieldCount 1 with a {@code field} to make, otherwise 0
     */
    public native int addDigSig(InputStream input, OutputStream output, WynOutputInfo outputInfo, int fieldCount,
                                WynSigField field, String fieldName, WynSignInfo signInfo, WynCertInfo certInfo,
                                int flags);

    /**
     * Leaves room for a signature that is made elsewhere. {@link #getTarget} then gives what is to be signed, and
     * {@link #makeEmbed} puts the finished signature in.
     *
     * @param createField true to make the field that {@code signInfo} describes, if this field has a name. With false,
     *     it is only made when there is no unsigned field {@code fieldName}.
     * @param fieldName the field for the signature; when this is empty, the new field gets the signature
     * @param dataType 0: PKCS#7; 1: PKCS#7 over the SHA-1 digest; 2: CAdES; 3: a time stamp
     * @param signingTime YYYYMMDDHHMMSSZ, or null for the present time
     */
    public native int makeDigSig(InputStream input, OutputStream output, WynOutputInfo outputInfo,
                                 boolean createField, String fieldName, WynSignInfo signInfo, WynCertInfo certInfo,
                                 int dataType, String signingTime);

    /**
     * Writes what is to be signed: the digest for data types 1 and 3, otherwise the bytes themselves.
     *
     * @param hashType 0: SHA-1; 1: SHA-512
     * @param version below 0: the newest signature
     */
    public native int getTarget(InputStream input, OutputStream output, int hashType, int version, String password,
                                WynCertInfo key);

    public native int makeEmbed(InputStream input, OutputStream output, InputStream signature, String password,
                                WynCertInfo key);

    /** Adds a time stamp to the newest signature, from the server of {@code signInfo}. */
    public native int addTimeStamp(InputStream input, OutputStream output, WynSignInfo signInfo, String password,
                                   WynCertInfo key);

    // --- extract

    /** The value of a signature. A version below 0 stands for the newest signature. */
    public native int getSignData(InputStream input, OutputStream output, int version, String password,
                                 WynCertInfo key);

    /** The signer's certificate. */
    public native int getSignCert(InputStream input, OutputStream output, int version, String password,
                                 WynCertInfo key);

    public native int getTimeStampToken(InputStream input, OutputStream output, int version, String password,
                                       WynCertInfo key);

    public native int getTimeStampCert(InputStream input, OutputStream output, int version, String password,
                                      WynCertInfo key);

    /** Writes the document without the signature of this version. */
    public native int clearDigSig(InputStream input, OutputStream output, String password, WynCertInfo key, int version);

    /** Writes the document as it was signed. */
    public native int getDocVersionPdf(InputStream input, OutputStream output, String password, WynCertInfo key,
                                       int version);

    // --- inspect

    /** The names of the signature fields. After a failure, names may be missing. */
    public native WynNamesSet getFieldNames(InputStream input, String password, WynCertInfo key);

    /** 0: not signed; 1: signed; 2: signed and changed later, or invalid, or nobody can judge it. */
    public native int getDigSigProfile(InputStream input, String password, WynCertInfo key, String unused, int fieldNumber);

    /** A report about the field, one item on each line; null after a failure. */
    public native String getDigSigProfileText(InputStream input, String password, WynCertInfo key, int fieldNumber);

    /** The number of signatures that can be read. */
    public native int getMaxDocVersion(InputStream input, String password, WynCertInfo key);

    /** The version of the signature in a field, 0 if there is none. */
    public native int getDocVersion(InputStream input, String password, WynCertInfo key, int fieldNumber);

    /** The number of the field that has this signature. */
    public native int getFieldNum(InputStream input, String password, WynCertInfo key, int version);

    /** What a certification permits (1 to 3), 0 for an ordinary signature. */
    public native int getMdpPermission(InputStream input, String password, WynCertInfo key, int version);

    /** Names of the signer's certificate; null after a failure. */
    public native WynCertNames signatureCertNames(InputStream input, String password, WynCertInfo key, int version);

    public native int signatureCertAltNames(InputStream input, int version, WynCertAltNames names, String password,
                                            WynCertInfo key);

    /** Names of the certificate of the time stamp; null after a failure. */
    public native WynCertNames timestampCertNames(InputStream input, String password, WynCertInfo key, int version);

    public native int timestampCertAltNames(InputStream input, int version, WynCertAltNames names, String password,
                                            WynCertInfo key);

    /** The names in a certificate file instead of a document. */
    public native int getCertImageNames(InputStream certificate, WynCertNames names, WynCertAltNames altNames);

    // --- verify

    /**
     * Whether the document is what was signed.
     * 0: no signature; 1: an error; 2: invalid; 3: the time stamp was made for something else; 4: valid; 5: valid, and
     * the document was changed later.
     */
    public native int signatureVerify(InputStream input, String password, WynCertInfo key, int version);

    /** Whether the signature's time stamp is valid. The results are those of {@link #signatureVerify}. */
    public native int timestampVerify(InputStream input, String password, WynCertInfo key, int version);

    /**
     * Whether all signatures and time stamps and their certificates are valid. The results are those of
     * {@link #signatureVerify}.
     */
    public native int allVerify(InputStream input, String password, WynCertInfo key, int flags);

    /**
     * Whether the signer's certificate is valid.
     * 0: no signature; 1: an error; 2: revoked (found in a revocation list); 3: out of date; 4: the chain is
     * incomplete; 5: its root is not trusted; 6: valid; 7: revoked (found by asking a server); 8: no signing time;
     * 9: no certificate; 10: revocation is unknown.
     */
    public native int signatureCertVerify(InputStream input, String password, WynCertInfo key, int version, int flags);

    public native int timestampCertVerify(InputStream input, String password, WynCertInfo key, int version, int flags);
}
