import java.io.PipedInputStream;
import java.io.PipedOutputStream;
import java.lang.reflect.Method;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import java.util.concurrent.Callable;
import java.util.concurrent.ExecutorService;
import java.util.concurrent.Executors;
import java.util.concurrent.Future;
import quillmark.wynmodule.*;

/** Threads use one object at the same time. Argument: FOLDER */
class SharedObjects {
    private static final int threads = 8;

    public static void main(String[] arguments) throws Exception {
        Documents files = new Documents(arguments[0]);
        for (Class<?> type : Values.classes) {
            shareValue(type.getConstructor().newInstance());
        }
        WynCertNames names = new WynCertNames();
        WynCertAltNames alternative = new WynCertAltNames();
        byte[] certificate = files.read("certificate.der");
        inThreads(500, () -> {
            Documents.expect(0, files.module.getCertImageNames(Documents.in(certificate), names, alternative), "names");
            Documents.expect("Test Signer", names.getSubjectCN(), "names");
        });
        shareModule(files);
        connectThreads(files);
    }

    private interface Work {
        void run() throws Exception;
    }

    private static void inThreads(int rounds, Work... works) throws Exception {
        ExecutorService pool = Executors.newFixedThreadPool(threads);
        List<Future<?>> results = new ArrayList<>();
        for (int thread = 0; thread < threads; ++thread) {
            Work work = works[thread % works.length];
            results.add(pool.submit((Callable<Void>) () -> {
                for (int round = 0; round < rounds; ++round) {
                    work.run();
                }
                return null;
            }));
        }
        pool.shutdown();
        for (Future<?> result : results) {
            result.get();
        }
    }

    // Half of the threads set all properties, the others read them. Each text has one letter only, so that a mixture
    // of two texts is noticed.
    private static void shareValue(Object shared) throws Exception {
        List<Work> setters = new ArrayList<>();
        List<Work> getters = new ArrayList<>();
        for (Method setter : shared.getClass().getDeclaredMethods()) {
            if (!setter.getName().startsWith("set") || setter.getName().equals("setX509Data")) {
                continue;
            }
            Class<?> kind = setter.getParameterTypes()[0];
            for (int length : new int[] {5, 50}) {
                Object value = kind == int.class ? (Object) length : kind == float.class ? (Object) (float) length
                    : kind == boolean.class ? (Object) true
                    : kind == String.class ? String.valueOf((char) ('a' + length)).repeat(length)
                    : kind.getConstructor().newInstance();
                setters.add(() -> setter.invoke(shared, value));
            }
            Method getter = shared.getClass().getMethod("g" + setter.getName().substring(1));
            getters.add(() -> {
                Object value = getter.invoke(shared);
                if (value instanceof String && !((String) value).isEmpty()) {
                    String text = (String) value;
                    Documents.expect(text.substring(0, 1).repeat(text.length()), text, getter);
                }
            });
        }
        if (shared instanceof WynOutputInfo) {
            WynOutputInfo output = (WynOutputInfo) shared;
            output.allocCerts(1);
            setters.addAll(Arrays.asList(() -> output.allocCerts(1), () -> output.allocCerts(20)));
            getters.add(() -> output.getCerts(0));
        }
        inThreads(3000, () -> runAll(setters), () -> runAll(getters));
    }

    private static void runAll(List<Work> works) throws Exception {
        for (Work work : works) {
            work.run();
        }
    }

    private static void shareModule(Documents files) throws Exception {
        WynSignInfo sign = Documents.approval("F");
        inThreads(100, () -> {
            byte[] signed = files.sign(files.plain, sign);
            Documents.expect(4, files.module.allVerify(Documents.in(signed), null, null, 4), "verdict");
        }, () -> {
            for (int round = 0; round < 50; ++round) {
                files.module.load();
                Documents.expect("default", files.module.getSignInfo(files.module.getSignSelectName()).getName(), "setting");
                files.module.getErrorMessage();
                sign.setLocation("L" + round);
            }
        });
    }

    // One thread reads what another one writes with the same module, so neither may wait for the other's operation.
    private static void connectThreads(Documents files) throws Exception {
        byte[] signed = files.sign(files.plain, Documents.approval("F"));
        PipedInputStream input = new PipedInputStream(100);
        PipedOutputStream output = new PipedOutputStream(input);
        ExecutorService pool = Executors.newSingleThreadExecutor();
        Future<Integer> verdict = pool.submit(() -> files.module.signatureVerify(input, null, null, 1));
        pool.shutdown();
        Documents.expect(0, files.module.getDocVersionPdf(Documents.in(signed), output, null, null, 1), "document");
        output.close();
        Documents.expect(4, verdict.get(), "verdict");
    }
}
