import java.io.ByteArrayInputStream;
import java.io.ByteArrayOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Objects;
import quillmark.wynmodule.*;

/** The files of a test's folder, and what many scenarios do with them. */
class Documents {
    final Path folder;
    final byte[] plain;
    final WynModule module = new WynModule();
    final WynCertInfo signer = new WynCertInfo();

    Documents(String folder) throws IOException {
        this.folder = Path.of(folder);
        plain = read("plain.pdf");
        WynCertDefine define = new WynCertDefine();
        define.setFilePath(this.folder.resolve("signer.p12").toString());
        define.setPkcs12Passwd("secret");
        signer.setCertDefine(define);
    }

    byte[] read(String name) throws IOException {
        return Files.readAllBytes(folder.resolve(name));
    }

    void write(String name, byte[] bytes) throws IOException {
        Files.write(folder.resolve(name), bytes);
    }

    static WynSignInfo approval(String field) {
        WynSigField place = new WynSigField();
        place.setName(field);
        WynSignInfo sign = new WynSignInfo();
        sign.setSignType(3);
        sign.setSigField(place);
        sign.setReason("契約");
        return sign;
    }

    int sign(InputStream input, OutputStream output, WynSignInfo sign) {
        return module.addDigSig(input, output, new WynOutputInfo(), 0, null, null, sign, signer, 0);
    }

    byte[] sign(byte[] document, WynSignInfo sign) {
        return written(output -> sign(in(document), output, sign));
    }

    /** The document with room for a signature that others make. */
    byte[] waiting() {
        return written(output -> module.makeDigSig(in(plain), output, new WynOutputInfo(), true, "Elsewhere",
            approval("Elsewhere"), new WynCertInfo(), 0, null));
    }

    /** The signature that openssl makes for such a document. */
    byte[] signatureFor(byte[] waiting) throws Exception {
        write("target", written(output -> module.getTarget(in(waiting), output, 0, -1, null, null)));
        Process openssl = new ProcessBuilder("openssl", "cms", "-sign", "-binary", "-outform", "DER", "-md", "sha256",
            "-in", "target", "-signer", "certificate.pem", "-inkey", "key.pem", "-out", "signature")
            .directory(folder.toFile()).inheritIO().start();
        expect(0, openssl.waitFor(), "openssl");
        return read("signature");
    }

    /** What the operation writes. The operation has to succeed. */
    byte[] written(Operation operation) {
        ByteArrayOutputStream output = new ByteArrayOutputStream();
        expect(0, operation.run(output), module.getErrorMessage());
        return output.toByteArray();
    }

    interface Operation {
        int run(OutputStream output);
    }

    static InputStream in(byte[] bytes) {
        return new ByteArrayInputStream(bytes);
    }

    static void expect(Object expected, Object actual, Object about) {
        if (!Objects.equals(expected, actual)) {
            throw new AssertionError(about + ": " + actual + " instead of " + expected);
        }
    }

    static void expectCode(int code, Runnable call) {
        try {
            call.run();
        } catch (WynModuleException exception) {
            expect(code, exception.getErrorCode(), exception);
            return;
        }
        throw new AssertionError("no exception instead of " + code);
    }
}
