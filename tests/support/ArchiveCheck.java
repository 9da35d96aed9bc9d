import java.io.File;
import org.apache.pdfbox.preflight.PreflightDocument;
import org.apache.pdfbox.preflight.ValidationResult;
import org.apache.pdfbox.preflight.exception.SyntaxValidationException;
import org.apache.pdfbox.preflight.parser.PreflightParser;

// Prints what keeps files from being PDF/A-1b, and nothing for files that are.
class ArchiveCheck {
    public static void main(String[] paths) throws Exception {
        for (String path : paths) {
            for (ValidationResult.ValidationError error : check(new File(path)).getErrorsList()) {
                if (!error.isWarning()) {
                    System.out.println(new File(path).getName() + ": " + error.getDetails());
                }
            }
        }
    }

    static ValidationResult check(File file) throws Exception {
        try {
            PreflightParser parser = new PreflightParser(file);
            parser.parse();
            try (PreflightDocument document = parser.getPreflightDocument()) {
                document.validate();
                return document.getResult();
            }
        } catch (SyntaxValidationException exception) {
            return exception.getResult();
        }
    }
}
