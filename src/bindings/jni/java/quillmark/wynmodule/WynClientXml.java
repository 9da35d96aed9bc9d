package quillmark.wynmodule;

import java.io.InputStream;
import java.io.OutputStream;

/**
 * The server's side of signing in a browser: reads the messages that the client posts and builds the replies. The
 * client first posts the user's certificate. The reply holds the bytes to sign (see {@link WynModule#getTarget}). Then
 * the client posts the signature. The reply names the page to show next. One object serves one request at a time.
 */
public class WynClientXml extends NativeObject {
    @Override
    native void init();

    @Override
    public native void terminateSub();

    /**
     * Returns what the payload is. 0: a certificate in DER; 1: signature data in DER; 2: a message.
     * -699: the text is no request or is too long, or its type is unknown; -698: the session, the certificate or the
     * signature data is missing; -697: the message is missing; -696: the payload could not be written.
     */
    public native int parseRequest(String request, OutputStream payload);

    public native int parseRequest(InputStream request, OutputStream payload);

    /** The session of the last request that named one. */
    public native String getSessionId();

    /** The time in the last request that named a session, as YYYYMMDDHHMMSSZ; empty when that request had no time. */
    public native String getDateTime();

    /** The reply with the bytes to sign. A failure becomes an error reply. */
    public native String createCertResponse(InputStream target);

    /** Also writes the reply to the stream, as UTF-8. */
    public native String createCertResponse(InputStream target, OutputStream reply);

    /** The reply to a signature. When {@code redirect} is empty, the reply names no page to show next. */
    public native String createSignResponse(String redirect);

    public native String createSignResponse(String redirect, OutputStream reply);

    /** An error reply with the text for a result of {@link WynModule}. */
    public native String createErrorResponse(int code);

    public native String createErrorResponse(String message);
}
