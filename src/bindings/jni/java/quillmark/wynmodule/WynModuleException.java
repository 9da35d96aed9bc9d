package quillmark.wynmodule;

/**
 * Thrown when a call can't reach the signing module, or when an argument is wrong. When an operation on a document
 * fails, this exception isn't thrown: most methods then return an error code.
 */
public class WynModuleException extends RuntimeException {
    private static final long serialVersionUID = 1;

    private final int errorCode;

    public WynModuleException(int errorCode, String message) {
        super(message);
        this.errorCode = errorCode;
    }

    /**
     * -2002: an object is null or closed; -2000: no such index or name, or an internal error; -2004, -1000: the
     * virtual machine could not make a text or an object.
     */
    public int getErrorCode() {
        return errorCode;
    }

    public String getErrorMessage() {
        return getMessage();
    }
}
