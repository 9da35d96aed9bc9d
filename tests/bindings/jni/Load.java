import java.io.FileInputStream;
import java.io.FileOutputStream;
import java.io.InputStream;
import java.io.OutputStream;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.List;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import java.util.concurrent.Future;
import quillmark.wynmodule.*;

/**
 * Signs in many threads. With a LARGE-DOCUMENT, makes very many objects instead, and then signs this document, which is
 * larger than the heap. Arguments: FOLDER [LARGE-DOCUMENT]
 */
class Load {
    public static void main(String[] arguments) throws Exception {
        if (arguments.length > 1) {
            keepWithinMemory(new Documents(arguments[0]), arguments[1]);
        } else {
            signInThreads(arguments[0]);
        }
    }

    private static void signInThreads(String folder) throws Exception {
        ExecutorService threads = Executors.newFixedThreadPool(8);
        List<Future<?>> results = new ArrayList<>();
        for (int thread = 0; thread < 8; ++thread) {
            results.add(threads.submit(() -> {
                Documents files = new Documents(folder);
                for (int round = 0; round < 100; ++round) {
                    byte[] signed = files.sign(files.plain, Documents.approval("F" + round));
                    Documents.expect(4, files.module.allVerify(Documents.in(signed), null, null, 4), "verdict");
                }
                return null;
            }));
        }
        for (Future<?> result : results) {
            result.get();
        }
        threads.shutdown();
    }

    private static void keepWithinMemory(Documents files, String document) throws Exception {
        WynSignInfo sign = Documents.approval("F");
        for (int round = 0; round < 1_000_000; ++round) {
            sign.getSigField();
        }
        long peak = Files.lines(Path.of("/proc/self/status")).filter(line -> line.startsWith("VmHWM"))
            .mapToLong(line -> Long.parseLong(line.replaceAll("\\D", ""))).sum();
        Documents.expect(true, peak < 300_000, "kilobytes used: " + peak);
        try (InputStream input = new FileInputStream(document);
             OutputStream output = new FileOutputStream(document + ".signed")) {
            Documents.expect(0, files.sign(input, output, sign), files.module.getErrorMessage());
        }
        try (InputStream input = new FileInputStream(document + ".signed")) {
            Documents.expect(4, files.module.signatureVerify(input, null, null, 1), "verdict");
        }
    }
}
