import java.io.ByteArrayOutputStream;
import java.nio.charset.StandardCharsets;
import java.util.Arrays;
import quillmark.wynmodule.*;

/** Signs in every way. javaTest.cpp then has other programs check the files. Arguments: FOLDER TIME-STAMP-SERVER */
class Signing {
    public static void main(String[] arguments) throws Exception {
        Documents files = new Documents(arguments[0]);
        WynModule module = files.module;

        files.write("approved.pdf", files.sign(files.plain, Documents.approval("署名")));
        byte[] approved = files.read("approved.pdf");
        files.write("twice.pdf", files.sign(approved, Documents.approval("Second")));

        WynSignInfo visible = Documents.approval("Visible");
        WynRectF corners = new WynRectF();
        corners.setAx(50);
        corners.setAy(50);
        corners.setBx(300);
        corners.setBy(150);
        WynSigField field = visible.getSigField();
        field.setRectangle(corners);
        visible.setSigField(field);
        visible.setAddCert(1);
        visible.setTimestampType(2);
        visible.setTimestampUrl(arguments[1]);
        files.write("stamped.pdf", files.sign(files.plain, visible));

        WynSignInfo certification = Documents.approval("Certified");
        certification.setSignType(4);
        files.write("certified.pdf", files.sign(files.plain, certification));
        Documents.expect(2, module.getMdpPermission(Documents.in(files.read("certified.pdf")), null, null, 1), "mdp");

        // A field first, its signature later.
        byte[] withField = files.written(output -> module.addDigSig(Documents.in(files.plain), output,
            new WynOutputInfo(), 1, field, null, null, null, 0));
        files.write("field.pdf", files.written(output -> module.addDigSig(Documents.in(withField), output,
            new WynOutputInfo(), 0, null, "Visible", Documents.approval(""), files.signer, 0)));
        Documents.expect(-194, module.addDigSig(Documents.in(files.plain), new ByteArrayOutputStream(),
            new WynOutputInfo(), 2, field, null, null, null, 0), "one object for two fields");

        for (String name : new String[] {"approved", "twice", "stamped", "certified", "field"}) {
            byte[] file = files.read(name + ".pdf");
            int versions = module.getMaxDocVersion(Documents.in(file), null, null);
            Documents.expect(4, module.signatureVerify(Documents.in(file), null, null, versions), name);
            Documents.expect(name.equals("twice") ? 5 : 4, module.allVerify(Documents.in(file), null, null, 4), name);
            Documents.expect(6, module.signatureCertVerify(Documents.in(file), null, null, 1, 4), name);
        }
        Documents.expect("署名", module.getFieldNames(Documents.in(approved), null, null).getName(0), "field");
        Documents.expect(true, module.getDigSigProfileText(Documents.in(approved), null, null, 1).contains("契約"),
            "profile");
        Documents.expect(null, module.signatureCertNames(Documents.in(files.plain), null, null, 1), "no signature");
        Documents.expect(null, module.getDigSigProfileText(Documents.in(approved), null, null, 9), "no field");

        byte[] cut = Arrays.copyOf(files.plain, files.plain.length - 20);
        Documents.expect("", module.getWarning(), "a whole document");
        files.sign(cut, Documents.approval("Cut"));
        Documents.expect(true, module.getWarning().startsWith("The end of the file is missing"), module.getWarning());
        Documents.expect(-199, files.sign(Documents.in(new byte[9]), new ByteArrayOutputStream(),
            Documents.approval("None")), "no document");
        Documents.expect("The file is damaged, or it is no PDF document.", module.getErrorReason(), "reason");
        Documents.expect("", module.getWarning(), "nothing was written");

        elsewhere(files);
        messages(files);
    }

    private static void elsewhere(Documents files) throws Exception {
        WynModule module = files.module;
        byte[] waiting = files.waiting();
        byte[] signature = files.signatureFor(waiting);
        files.write("elsewhere.pdf", files.written(
            output -> module.makeEmbed(Documents.in(waiting), output, Documents.in(signature), null, null)));
    }

    private static void messages(Documents files) throws Exception {
        String request = "<QmWynClientRequest time='20300101000000Z' type='WYNC_DATA_SEND' sid='山'>"
            + "<data>3031</data></QmWynClientRequest>";
        try (WynClientXml client = new WynClientXml()) {
            Documents.expect("", client.getSessionId(), "before any request");
            for (int form = 0; form < 2; ++form) {
                ByteArrayOutputStream payload = new ByteArrayOutputStream();
                Documents.expect(1, form == 0
                    ? client.parseRequest(request, payload)
                    : client.parseRequest(Documents.in(request.getBytes(StandardCharsets.UTF_8)), payload), "type");
                Documents.expect("01", payload.toString(), "payload");
            }
            Documents.expect("山", client.getSessionId(), "session");
            Documents.expect("20300101000000Z", client.getDateTime(), "time");
            Documents.expect(-699, client.parseRequest((String) null, null), "no request");

            ByteArrayOutputStream copy = new ByteArrayOutputStream();
            String[] replies = {
                client.createCertResponse(Documents.in(new byte[] {1, (byte) 0xAB})),
                client.createCertResponse(Documents.in(new byte[] {1, (byte) 0xAB}), copy),
                client.createSignResponse("http://a.example/?a=1&b=2"),
                client.createSignResponse(""),
                client.createSignResponse((String) null, copy),
                client.createErrorResponse(-199),
                client.createErrorResponse("山<"),
                client.createErrorResponse((String) null),
            };
            Documents.expect(replies[1] + replies[4], copy.toString(StandardCharsets.UTF_8), "copies");
            Documents.expect(true, replies[0].contains("<hash>01AB</hash>"), replies[0]);
            Documents.expect(true, replies[2].contains("redirect="), replies[2]);
            Documents.expect(false, replies[3].contains("redirect"), replies[3]);
            Documents.expect(true, replies[7].contains("Error: Unknown error."), replies[7]);
            for (int index = 0; index < replies.length; ++index) {
                files.write("reply" + index + ".xml", replies[index].getBytes(StandardCharsets.UTF_8));
            }
        }
    }
}
