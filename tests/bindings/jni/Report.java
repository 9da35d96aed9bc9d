import java.io.FileInputStream;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.io.PrintStream;
import java.util.Arrays;
import quillmark.wynmodule.*;

/** Does through the Java binding what tests/bindings/agreementTest.py compares with WynCmd. */
class Report {
    private static final String password = "契約書署名検証合格証";
    private static final WynModule module = new WynModule();

    public static void main(String[] arguments) throws Exception {
        if (arguments[0].equals("protect")) {
            WynOutputInfo protection = new WynOutputInfo();
            protection.setEncryptionType(1);
            protection.setUserPassword(password);
            try (InputStream input = new FileInputStream(arguments[1]);
                 OutputStream output = new FileOutputStream(arguments[2])) {
                int code = module.addDigSig(input, output, protection, 0, null, null, null, null, 0);
                Documents.expect(0, code, module.getErrorMessage());
            }
            return;
        }
        PrintStream out = new PrintStream(System.out, false, "UTF-8");
        for (String path : Arrays.asList(arguments).subList(1, arguments.length)) {
            if (arguments[0].equals("report")) {
                report(path, out);
            } else {
                int code = on(path, input -> module.getMaxDocVersion(input, password, null));
                if (code != 0) {
                    throw new AssertionError(path + ": " + code + " " + module.getErrorMessage());
                }
            }
        }
        out.flush();
    }

    private interface Question<T> {
        T ask(InputStream input);
    }

    private static <T> T on(String path, Question<T> question) throws IOException {
        try (InputStream input = new FileInputStream(path)) {
            return question.ask(input);
        }
    }

    private static void report(String path, PrintStream out) throws IOException {
        out.print("== " + path + "\n");
        int versions = on(path, input -> module.getMaxDocVersion(input, null, null));
        WynNamesSet names = on(path, input -> module.getFieldNames(input, null, null));
        for (int number = 1; number <= versions; ++number) {
            int version = number;
            int field = on(path, input -> module.getFieldNum(input, null, null, version));
            out.print("  " + version + "  (" + field + ")  \"" + names.getName(field - 1) + "\"\n");
            on(path, input -> module.signatureVerify(input, null, null, version));
            out.print("Verify [" + version + "] : " + module.getErrorMessage() + "\n");
            on(path, input -> module.signatureCertVerify(input, null, null, version, 0));
            out.print("Certificates [" + version + "] : " + module.getErrorMessage() + "\n");
            WynCertNames signer = on(path, input -> module.signatureCertNames(input, null, null, version));
            out.print("Finger Print = \"" + (signer == null ? "" : signer.getFingerPrint()) + "\"\n");
            out.print("Subject = \"" + (signer == null ? "" : signer.getSubject()) + "\"\n");
            String profile = on(path, input -> module.getDigSigProfileText(input, null, null, field));
            out.print(profile);
        }
    }
}
