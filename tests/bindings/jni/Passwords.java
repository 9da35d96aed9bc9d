import quillmark.wynmodule.*;

/** Uses a password with a letter that the encoding of narrow texts lacks. Argument: FOLDER */
class Passwords {
    private static final String password = "café";

    public static void main(String[] arguments) throws Exception {
        Documents files = new Documents(arguments[0]);
        WynCertDefine define = files.signer.getCertDefine();
        define.setPkcs12Passwd(password);
        files.signer.setCertDefine(define);
        WynOutputInfo protection = new WynOutputInfo();
        protection.setEncryptionType(1);
        protection.setUserPassword(password);
        byte[] document = files.written(output -> files.module.addDigSig(Documents.in(files.plain), output, protection,
            0, null, null, Documents.approval("Protected"), files.signer, 0));
        Documents.expect(1, files.module.getMaxDocVersion(Documents.in(document), password, null), "signatures");
        Documents.expect(-499, files.module.getMaxDocVersion(Documents.in(document), "caf?", null), "another password");
    }
}
