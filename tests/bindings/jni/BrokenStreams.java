import java.io.BufferedOutputStream;
import java.io.ByteArrayInputStream;
import java.io.ByteArrayOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.util.LinkedHashMap;
import java.util.Map;
import quillmark.wynmodule.*;

/** Checks that each operation fails when one of its streams breaks. Arguments: FOLDER TIME-STAMP-SERVER */
class BrokenStreams {
    interface Call {
        Object run(InputStream input, OutputStream output);
    }

    /** Gives at most `block` bytes at a time. At `breaksAt` it throws, or returns the wrong number `count`. */
    private static class Input extends ByteArrayInputStream {
        private final int breaksAt;
        private final int block;
        private final Integer count;

        Input(byte[] bytes, int breaksAt, int block, Integer count) {
            super(bytes);
            this.breaksAt = breaksAt;
            this.block = block;
            this.count = count;
        }

        @Override
        public int read(byte[] target) throws IOException {
            // The stream fails only once. Code that reads on after the failure gets a document with a gap.
            if (pos == breaksAt) {
                pos = Math.min(pos + target.length, buf.length);
                if (count != null) {
                    return count;
                }
                throw new IOException("the line is dead");
            }
            int size = Math.min(target.length, block);
            return read(target, 0, pos < breaksAt ? Math.min(size, breaksAt - pos) : size);
        }
    }

    private static class Output extends ByteArrayOutputStream {
        int writes = 0;
        private final int breaksAt;

        Output(int breaksAt) {
            this.breaksAt = breaksAt;
        }

        @Override
        public void write(byte[] bytes) throws IOException {
            if (++writes == breaksAt) {
                throw new IOException("the disk is full");
            }
            super.write(bytes);
        }
    }

    static class FullDisk extends OutputStream {
        @Override
        public void write(int value) throws IOException {
            throw new IOException("the disk is full");
        }
    }

    public static void main(String[] arguments) throws Exception {
        Documents files = new Documents(arguments[0]);
        WynModule module = files.module;
        WynOutputInfo protection = new WynOutputInfo();
        WynSignInfo stamp = Documents.approval("Stamped");
        stamp.setTimestampType(2);
        stamp.setTimestampUrl(arguments[1]);
        byte[] signed = files.sign(files.plain, Documents.approval("Signed"));
        byte[] stamped = files.sign(files.plain, stamp);
        byte[] waiting = files.waiting();
        byte[] signature = files.signatureFor(waiting);

        Map<String, Object[]> writing = new LinkedHashMap<>();
        put(writing, "addDigSig", files.plain, (in, out) -> files.sign(in, out, Documents.approval("F")));
        put(writing, "makeDigSig", files.plain, (in, out) -> module.makeDigSig(in, out, protection, true, "Stamped", stamp,
            new WynCertInfo(), 0, null));
        put(writing, "getTarget", waiting, (in, out) -> module.getTarget(in, out, 0, -1, null, null));
        put(writing, "makeEmbed", waiting, (in, out) -> module.makeEmbed(in, out, Documents.in(signature), null, null));
        put(writing, "addTimeStamp", signed, (in, out) -> module.addTimeStamp(in, out, stamp, null, null));
        put(writing, "getSignData", stamped, (in, out) -> module.getSignData(in, out, 1, null, null));
        put(writing, "getSignCert", stamped, (in, out) -> module.getSignCert(in, out, 1, null, null));
        put(writing, "getTimeStampToken", stamped, (in, out) -> module.getTimeStampToken(in, out, 1, null, null));
        put(writing, "getTimeStampCert", stamped, (in, out) -> module.getTimeStampCert(in, out, 1, null, null));
        put(writing, "clearDigSig", stamped, (in, out) -> module.clearDigSig(in, out, null, null, 1));
        put(writing, "getDocVersionPdf", stamped, (in, out) -> module.getDocVersionPdf(in, out, null, null, 1));

        Map<String, Object[]> reading = new LinkedHashMap<>(writing);
        put(reading, "getFieldNames", stamped, (in, out) -> module.getFieldNames(in, null, null));
        put(reading, "getDigSigProfile", stamped, (in, out) -> module.getDigSigProfile(in, null, null, null, 1));
        put(reading, "getDigSigProfileText", stamped, (in, out) -> module.getDigSigProfileText(in, null, null, 1));
        put(reading, "getMaxDocVersion", stamped, (in, out) -> module.getMaxDocVersion(in, null, null));
        put(reading, "getDocVersion", stamped, (in, out) -> module.getDocVersion(in, null, null, 1));
        put(reading, "getFieldNum", stamped, (in, out) -> module.getFieldNum(in, null, null, 1));
        put(reading, "getMdpPermission", stamped, (in, out) -> module.getMdpPermission(in, null, null, 1));
        put(reading, "signatureCertNames", stamped, (in, out) -> module.signatureCertNames(in, null, null, 1));
        put(reading, "signatureCertAltNames", stamped,
            (in, out) -> module.signatureCertAltNames(in, 1, new WynCertAltNames(), null, null));
        put(reading, "signatureVerify", stamped, (in, out) -> module.signatureVerify(in, null, null, 1));
        put(reading, "signatureCertVerify", stamped, (in, out) -> module.signatureCertVerify(in, null, null, 1, 0));
        put(reading, "timestampVerify", stamped, (in, out) -> module.timestampVerify(in, null, null, 1));
        put(reading, "timestampCertVerify", stamped, (in, out) -> module.timestampCertVerify(in, null, null, 1, 0));
        put(reading, "timestampCertNames", stamped, (in, out) -> module.timestampCertNames(in, null, null, 1));
        put(reading, "timestampCertAltNames", stamped,
            (in, out) -> module.timestampCertAltNames(in, 1, new WynCertAltNames(), null, null));
        put(reading, "allVerify", stamped, (in, out) -> module.allVerify(in, null, null, 0));
        put(reading, "getCertImageNames", files.read("certificate.der"),
            (in, out) -> module.getCertImageNames(in, new WynCertNames(), new WynCertAltNames()));

        reading.forEach((name, row) -> {
            byte[] document = (byte[]) row[0];
            Call call = (Call) row[1];
            Object good = call.run(new Input(document, -1, 1, null), new Output(0));
            if (failed(good)) {
                throw new AssertionError(name + " by single bytes: " + module.getErrorMessage());
            }
            for (int place : new int[] {0, document.length / 2, document.length}) {
                expectFailure(module, name + " without the input's rest from " + place,
                    call.run(new Input(document, place, 8192, null), new Output(0)));
            }
            for (int count : new int[] {0, 8193, -2}) {
                expectFailure(module, name + " after a count of " + count,
                    call.run(new Input(document, document.length / 2, 8192, count), new Output(0)));
            }
        });
        writing.forEach((name, row) -> {
            Output whole = new Output(0);
            ((Call) row[1]).run(Documents.in((byte[]) row[0]), whole);
            for (int place : new int[] {1, whole.writes}) {
                expectFailure(module, name + " with an output that breaks at block " + place,
                    ((Call) row[1]).run(Documents.in((byte[]) row[0]), new Output(place)));
            }
            expectFailure(module, name + " with an output that keeps its bytes for a full disk",
                ((Call) row[1]).run(Documents.in((byte[]) row[0]), new BufferedOutputStream(new FullDisk(), 10_000_000)));
            Documents.expectCode(-2002, () -> ((Call) row[1]).run(Documents.in((byte[]) row[0]), null));
        });

        expectFailure(module, "a signature that breaks off",
            module.makeEmbed(Documents.in(waiting), new Output(0), new Input(signature, 100, 8192, null), null, null));
        Documents.expect(-491, new WynCertDefine().setX509Data(new Input(signature, 100, 8192, null)), "setX509Data");
        Documents.expect(0, new WynCertDefine().setX509Data(null), "no certificate");
        byte[] request = ("<QmWynClientRequest type='WYNC_DATA_SEND' sid='1'><data>31</data></QmWynClientRequest>")
            .getBytes();
        try (WynClientXml client = new WynClientXml()) {
            Documents.expect(1, client.parseRequest(Documents.in(request), null), "whole request");
            Documents.expect(-696, client.parseRequest(Documents.in(request), new Output(1)), "payload");
            Documents.expect(true, client.parseRequest(new Input(request, request.length, 8192, null), null) < 0,
                "request that breaks off");
            Documents.expect(true, client.createCertResponse(new Input(request, 9, 8192, null)).contains("Error"),
                "target that breaks off");
            Documents.expect(client.createErrorResponse(-696),
                client.createSignResponse("", new BufferedOutputStream(new FullDisk(), 10_000)), "reply for a full disk");
        }
    }

    private static void put(Map<String, Object[]> calls, String name, byte[] document, Call call) {
        calls.put(name, new Object[] {document, call});
    }

    // Whether a result tells of a failure. The verdict 1 also means a failure, but only expectFailure() checks it.
    private static boolean failed(Object result) {
        return result == null || result instanceof Integer && (int) result < 0
            || result instanceof WynNamesSet && ((WynNamesSet) result).getSize() == 0;
    }

    private static void expectFailure(WynModule module, String about, Object result) {
        boolean verdict = about.contains("erify") && result.equals(1);
        if (!failed(result) && !verdict || module.getErrorMessage().isEmpty()) {
            throw new AssertionError(about + ": " + result + " " + module.getErrorMessage());
        }
    }
}
