import java.io.File;
import java.io.FileInputStream;
import java.io.InputStream;
import java.security.Security;
import java.security.cert.CertificateFactory;
import java.security.cert.X509Certificate;
import org.apache.pdfbox.pdmodel.PDDocument;
import org.apache.pdfbox.pdmodel.encryption.AccessPermission;
import org.apache.pdfbox.pdmodel.encryption.PublicKeyProtectionPolicy;
import org.apache.pdfbox.pdmodel.encryption.PublicKeyRecipient;
import org.bouncycastle.jce.provider.BouncyCastleProvider;

// Documents protected for certificates, by PDFBox. Other tools can't read them.
//   encrypt IN OUT CERTIFICATE...     AES with 128 bits; the recipients may print and nothing else
//   decrypt IN OUT KEYSTORE PASSWORD  tells what the holder of the key may do
class CertificateProtection {
    public static void main(String[] arguments) throws Exception {
        Security.addProvider(new BouncyCastleProvider());
        File in = new File(arguments[1]);
        File out = new File(arguments[2]);
        if (arguments[0].equals("encrypt")) {
            PublicKeyProtectionPolicy policy = new PublicKeyProtectionPolicy();
            policy.setEncryptionKeyLength(128);
            policy.setPreferAES(true);
            for (int i = 3; i < arguments.length; ++i) {
                AccessPermission permission = new AccessPermission(0);
                permission.setCanPrint(true);
                PublicKeyRecipient recipient = new PublicKeyRecipient();
                recipient.setPermission(permission);
                try (InputStream certificate = new FileInputStream(arguments[i])) {
                    recipient.setX509((X509Certificate)
                        CertificateFactory.getInstance("X.509").generateCertificate(certificate));
                }
                policy.addRecipient(recipient);
            }
            try (PDDocument document = PDDocument.load(in)) {
                document.protect(policy);
                document.save(out);
            }
        } else {
            try (InputStream keys = new FileInputStream(arguments[3]);
                 PDDocument document = PDDocument.load(in, arguments[4], keys, null)) {
                AccessPermission permission = document.getCurrentAccessPermission();
                System.out.println("print " + permission.canPrint());
                System.out.println("extract " + permission.canExtractContent());
                System.out.println("modify " + permission.canModify());
                document.setAllSecurityToBeRemoved(true);
                document.save(out);
            }
        }
    }
}
