import java.io.ByteArrayInputStream;
import java.io.ByteArrayOutputStream;
import java.util.concurrent.CountDownLatch;
import quillmark.wynmodule.*;

/**
 * Closes objects while a call uses them. The streams of this call close them, or another thread does.
 * Argument: FOLDER
 */
class ObjectsInUse {
    private static class Input extends ByteArrayInputStream {
        private final Runnable atRead;

        Input(byte[] bytes, Runnable atRead) {
            super(bytes);
            this.atRead = atRead;
        }

        @Override
        public int read(byte[] target) {
            atRead.run();
            return read(target, 0, target.length);
        }
    }

    private static class Output extends ByteArrayOutputStream {
        private final Runnable atWrite;

        Output(Runnable atWrite) {
            this.atWrite = atWrite;
        }

        @Override
        public void write(byte[] bytes) {
            atWrite.run();
            write(bytes, 0, bytes.length);
        }
    }

    public static void main(String[] arguments) throws Exception {
        Documents files = new Documents(arguments[0]);
        for (boolean whileReading : new boolean[] {true, false}) {
            WynModule module = new WynModule();
            WynOutputInfo protection = new WynOutputInfo();
            WynSignInfo sign = Documents.approval("F");
            WynCertInfo signer = new WynCertInfo();
            signer.setCertDefine(files.signer.getCertDefine());
            Runnable closing = () -> close(module, protection, sign, signer);
            Output output = new Output(whileReading ? () -> {} : closing);
            Documents.expect(0, module.addDigSig(new Input(files.plain, whileReading ? closing : () -> {}), output,
                protection, 0, null, null, sign, signer, 0), "signing");
            Documents.expect(4, files.module.allVerify(Documents.in(output.toByteArray()), null, null, 4), "verdict");
            Documents.expectCode(-2002, module::getErrorMessage);
            Documents.expectCode(-2002, sign::getReason);
        }
        WynCertDefine certificate = new WynCertDefine();
        Documents.expect(0, certificate.setX509Data(new Input(files.read("certificate.der"), () -> close(certificate))),
            "certificate");
        WynClientXml client = new WynClientXml();
        Documents.expect(false, client.createCertResponse(new Input(files.plain, () -> close(client))).isEmpty(), "reply");
        closeInThread();
    }

    private static void closeInThread() throws Exception {
        for (int round = 0; round < 2000; ++round) {
            WynSignInfo sign = Documents.approval("F");
            CountDownLatch started = new CountDownLatch(1);
            Thread closing = new Thread(() -> {
                started.countDown();
                close(sign);
            });
            closing.start();
            started.await();
            Documents.expectCode(-2002, () -> {
                for (;;) {
                    Documents.expect("契約", sign.getReason(), "reason");
                    Documents.expect("F", sign.getSigField().getName(), "field");
                }
            });
            closing.join();
        }
    }

    private static void close(AutoCloseable... objects) {
        for (AutoCloseable object : objects) {
            try {
                object.close();
            } catch (Exception exception) {
                throw new AssertionError(exception);
            }
        }
    }
}
