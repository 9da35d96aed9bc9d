import java.lang.reflect.InvocationTargetException;
import java.lang.reflect.Method;
import java.lang.reflect.Modifier;
import java.util.ArrayList;
import java.util.List;
import quillmark.wynmodule.*;

/** Sets and reads every property of every class, and calls every native method with nonsense. Argument: FOLDER */
class Values {
    static final Class<?>[] classes = {WynSignInfo.class, WynCertInfo.class, WynOutputInfo.class,
        WynCertDefine.class, WynEncryptionCert.class, WynSigField.class, WynRectF.class, WynNamesSet.class,
        WynCertNames.class, WynCertAltNames.class, WynModule.class, WynClientXml.class};

    public static void main(String[] arguments) throws Exception {
        for (Class<?> type : classes) {
            checkProperties(type);
        }
        checkDetails();
        Documents files = new Documents(arguments[0]);
        for (Class<?> type : classes) {
            for (Method method : type.getDeclaredMethods()) {
                if (Modifier.isNative(method.getModifiers()) && Modifier.isPublic(method.getModifiers())) {
                    callWithNonsense(type, method, files);
                }
            }
        }
    }

    // All properties are set before the first is read, so that two of them that share one place are noticed.
    private static void checkProperties(Class<?> type) throws Exception {
        Object owner = type.getConstructor().newInstance();
        List<Method> getters = new ArrayList<>();
        List<Object> values = new ArrayList<>();
        for (Method setter : type.getDeclaredMethods()) {
            if (!setter.getName().startsWith("set") || setter.getName().equals("setX509Data")) {
                continue;
            }
            Method getter = type.getMethod("g" + setter.getName().substring(1));
            Class<?> kind = getter.getReturnType();
            int number = values.size() + 3;
            Object value = kind == int.class ? (Object) number : kind == float.class ? (Object) (number + 0.5f)
                : kind == boolean.class ? (Object) true : kind == String.class ? "𠮷山" + number : null;
            if (value == null) {
                continue;  // see checkDetails()
            }
            setter.invoke(owner, value);
            getters.add(getter);
            values.add(value);
        }
        for (int index = 0; index < values.size(); ++index) {
            Documents.expect(values.get(index), getters.get(index).invoke(owner), getters.get(index));
        }
    }

    private static void checkDetails() {
        WynSignInfo sign = new WynSignInfo();
        Documents.expect("", sign.getReason(), "a text that was never set");
        sign.setReason("a\0b");
        Documents.expect("a", sign.getReason(), "a zero ends a text");
        sign.setReason(null);
        Documents.expect("", sign.getReason(), "null");
        WynSigField field = sign.getSigField();
        Documents.expect(1, field.getPage(), "default page");
        field.setPage(7);
        WynRectF corners = field.getRectangle();
        Documents.expect(0f, corners.getBy(), "default corner");
        corners.setBy(0.25f);
        Documents.expect(0f, field.getRectangle().getBy(), "a copy");
        field.setRectangle(corners);
        Documents.expect(1, sign.getSigField().getPage(), "a copy");
        sign.setSigField(field);
        Documents.expect(7, sign.getSigField().getPage(), "written back");
        Documents.expect(0.25f, sign.getSigField().getRectangle().getBy(), "written back");

        WynCertDefine define = new WynCertDefine();
        define.setFilePath("a");
        WynCertInfo certificate = new WynCertInfo();
        certificate.setCertDefine(define);
        define.setFilePath("b");
        Documents.expect("a", certificate.getCertDefine().getFilePath(), "CertDefine");

        WynOutputInfo output = new WynOutputInfo();
        output.allocCerts(2);
        Documents.expect(2, output.getCertsNum(), "recipients");
        output.getCerts(1).setCertDefine(define);
        Documents.expect("", output.getCerts(1).getCertDefine().getFilePath(), "a copy");
        Documents.expect(-3904, output.getCerts(1).getUserAccessPermissions(), "default");
        Documents.expectCode(-2000, () -> output.getCerts(2));
        output.freeCerts();
        Documents.expect(0, output.getCertsNum(), "recipients");
        output.allocCerts(-1);
        Documents.expect(0, output.getCertsNum(), "recipients");
        Documents.expectCode(-2000, () -> output.allocCerts(Integer.MAX_VALUE));
        output.setUserPassword("0123456789".repeat(4));
        Documents.expect("01234567890123456789012345678901", output.getUserPassword(), "32 bytes");

        WynModule module = new WynModule();
        module.loadSetting("/nowhere/settings.xml");
        Documents.expect(false, module.getErrorMessage().isEmpty() && module.getSignNames().getSize() != 1, "defaults");
        WynNamesSet names = module.getSignNames();
        Documents.expect(0, names.findName(names.getName(0)), "findName");
        Documents.expectCode(-2000, () -> names.findName("nobody"));
        Documents.expectCode(-2000, () -> names.findName(null));
        Documents.expectCode(-2000, () -> names.getName(-1));
        Documents.expectCode(-2000, () -> names.getName(names.getSize()));
        Documents.expect(3, module.getSignInfo("nobody").getSignType(), "an unknown setting");
        Documents.expect(false, module.getErrorMessage().isEmpty(), "an unknown setting");
        module.terminateSub();
        module.close();
        Documents.expectCode(-2002, module::terminateSub);
        sign.terminateSub();
        sign.terminateSub();
        try {
            sign.getReason();
            throw new AssertionError("closed");
        } catch (WynModuleException exception) {
            Documents.expect("Java interface: Could not get native object.", exception.getErrorMessage(), "text");
        }
    }

    private static void callWithNonsense(Class<?> type, Method method, Documents files) throws Exception {
        Class<?>[] parameters = method.getParameterTypes();
        for (boolean closed : new boolean[] {false, true}) {
            for (int place = 0; place <= parameters.length; ++place) {
                for (int variant = 0; variant < 3; ++variant) {
                    AutoCloseable object = (AutoCloseable) type.getConstructor().newInstance();
                    if (closed) {
                        object.close();
                    }
                    Object[] values = new Object[parameters.length];
                    for (int index = 0; index < values.length; ++index) {
                        values[index] = valueFor(parameters[index], index == place ? variant : 3, files);
                    }
                    try {
                        method.invoke(object, values);
                        Documents.expect(true, !closed || method.getName().equals("terminateSub"), method);
                    } catch (InvocationTargetException exception) {
                        Documents.expect(WynModuleException.class, exception.getCause().getClass(), method);
                    }
                }
            }
        }
    }

    private static Object valueFor(Class<?> type, int variant, Documents files) throws Exception {
        if (type == int.class) {
            return new int[] {-1, Integer.MAX_VALUE, Integer.MIN_VALUE, 1}[variant];
        }
        if (type == float.class) {
            return new float[] {-1, Float.NaN, Float.MAX_VALUE, 1}[variant];
        }
        if (type == boolean.class) {
            return variant == 0;
        }
        if (variant == 0) {
            return null;
        }
        if (type == String.class) {
            return variant == 1 ? "" : variant == 2 ? "\uD800\0".repeat(10000) : "x";
        }
        if (type == java.io.InputStream.class) {
            return Documents.in(variant == 1 ? new byte[0] : files.plain);
        }
        if (type == java.io.OutputStream.class) {
            return new java.io.ByteArrayOutputStream();
        }
        AutoCloseable value = (AutoCloseable) type.getConstructor().newInstance();
        if (variant == 1) {
            value.close();
        }
        return value;
    }
}
