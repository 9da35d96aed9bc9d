import java.io.File;
import java.io.FileInputStream;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.security.KeyStore;
import java.security.PrivateKey;
import java.security.Security;
import java.security.cert.Certificate;
import java.security.cert.CertificateFactory;
import java.security.cert.X509Certificate;
import java.util.Arrays;
import java.util.Calendar;
import org.apache.pdfbox.pdmodel.PDDocument;
import org.apache.pdfbox.pdmodel.encryption.AccessPermission;
import org.apache.pdfbox.pdmodel.encryption.PublicKeyProtectionPolicy;
import org.apache.pdfbox.pdmodel.encryption.PublicKeyRecipient;
import org.apache.pdfbox.pdmodel.interactive.digitalsignature.PDSignature;
import org.bouncycastle.cert.jcajce.JcaCertStore;
import org.bouncycastle.cms.CMSProcessableByteArray;
import org.bouncycastle.cms.CMSSignedDataGenerator;
import org.bouncycastle.cms.jcajce.JcaSignerInfoGeneratorBuilder;
import org.bouncycastle.jce.provider.BouncyCastleProvider;
import org.bouncycastle.operator.jcajce.JcaContentSignerBuilder;
import org.bouncycastle.operator.jcajce.JcaDigestCalculatorProviderBuilder;

// Uses PDFBox to encrypt documents for the owners of certificates, to decrypt such documents, and to sign. The
// other tools of the tests can't read documents that are encrypted in this way.
//   encrypt IN OUT CERTIFICATE...     uses AES with 128 bits; the recipients may print and nothing else
//   decrypt IN OUT KEYSTORE PASSWORD  also prints what the owner of the key may do
//   sign IN OUT KEYSTORE PASSWORD ALGORITHM  takes an algorithm such as "SHA256withRSA"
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
        } else if (arguments[0].equals("sign")) {
            sign(in, out, arguments[3], arguments[4].toCharArray(), arguments[5]);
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

    static void sign(File in, File out, String path, char[] password, String algorithm)
            throws Exception {
        KeyStore store = KeyStore.getInstance("PKCS12");
        try (InputStream keys = new FileInputStream(path)) {
            store.load(keys, password);
        }
        String alias = store.aliases().nextElement();
        PrivateKey key = (PrivateKey) store.getKey(alias, password);
        Certificate[] chain = store.getCertificateChain(alias);
        PDSignature signature = new PDSignature();
        signature.setFilter(PDSignature.FILTER_ADOBE_PPKLITE);
        signature.setSubFilter(PDSignature.SUBFILTER_ADBE_PKCS7_DETACHED);
        signature.setSignDate(Calendar.getInstance());
        try (PDDocument document = PDDocument.load(in); OutputStream result = new FileOutputStream(out)) {
            document.addSignature(signature, content -> {
                try {
                    CMSSignedDataGenerator generator = new CMSSignedDataGenerator();
                    generator.addSignerInfoGenerator(
                        new JcaSignerInfoGeneratorBuilder(new JcaDigestCalculatorProviderBuilder().build())
                            .build(new JcaContentSignerBuilder(algorithm).setProvider("BC").build(key),
                                   (X509Certificate) chain[0]));
                    generator.addCertificates(new JcaCertStore(Arrays.asList(chain)));
                    return generator.generate(new CMSProcessableByteArray(content.readAllBytes()), false)
                        .getEncoded();
                } catch (Exception exception) {
                    throw new IOException(exception);
                }
            });
            document.saveIncremental(result);
        }
    }
}
