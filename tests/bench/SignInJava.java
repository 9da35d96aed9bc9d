import java.io.File;
import java.io.FileInputStream;
import java.io.FileOutputStream;
import java.io.InputStream;
import java.io.OutputStream;
import java.security.Security;
import java.util.Arrays;
import org.bouncycastle.jce.provider.BouncyCastleProvider;
import quillmark.wynmodule.*;

/**
 * Signs a file with the binding and with PDFBox in turn, in one virtual machine, and prints both medians in
 * milliseconds. Arguments: KEY.p12 PASSWORD IN OUT ROUNDS [binding|pdfbox]
 */
class SignInJava {
    private interface Work {
        void run() throws Exception;
    }

    public static void main(String[] arguments) throws Exception {
        Security.addProvider(new BouncyCastleProvider());
        File in = new File(arguments[2]);
        File out = new File(arguments[3]);
        int rounds = Integer.parseInt(arguments[4]);
        String only = arguments.length > 5 ? arguments[5] : "";
        double[][] times = new double[2][rounds];
        for (int round = -rounds / 2; round < rounds; ++round) {  // the first ones warm up
            double binding = only.equals("pdfbox") ? 0 : milliseconds(() -> sign(arguments, in, out));
            double peer = only.equals("binding") ? 0 : milliseconds(() ->
                CertificateProtection.sign(in, out, arguments[0], arguments[1].toCharArray(), "SHA256withRSA"));
            if (round >= 0) {
                times[0][round] = binding;
                times[1][round] = peer;
            }
        }
        for (double[] row : times) {
            Arrays.sort(row);
            System.out.println(row[rounds / 2]);
        }
    }

    private static double milliseconds(Work work) throws Exception {
        long start = System.nanoTime();
        work.run();
        return (System.nanoTime() - start) / 1e6;
    }

    private static void sign(String[] arguments, File in, File out) throws Exception {
        WynCertDefine key = new WynCertDefine();
        key.setFilePath(arguments[0]);
        key.setPkcs12Passwd(arguments[1]);
        WynCertInfo signer = new WynCertInfo();
        signer.setCertDefine(key);
        WynSigField field = new WynSigField();
        field.setName("Signature1");
        WynSignInfo sign = new WynSignInfo();
        sign.setSignType(3);
        sign.setAppearanceType(0);
        sign.setSigField(field);
        try (WynModule module = new WynModule(); InputStream input = new FileInputStream(in);
             OutputStream output = new FileOutputStream(out)) {
            if (module.addDigSig(input, output, new WynOutputInfo(), 0, null, null, sign, signer, 0) != 0) {
                throw new AssertionError(module.getErrorMessage());
            }
        }
    }
}
