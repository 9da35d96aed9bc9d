// Measures the processor time and the peak memory of work on large documents: merging files, saving a
// document, arranging it for the web, reading one page, and deleting every second page. Each of these steps
// runs in a process of its own. For comparison, qpdf merges, saves and arranges the same files. At the end,
// measures how long it takes to add pages of thousands of documents to one document, and to save it.

#include <cstdio>
#include <memory>
#include <random>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "linearizer/linearization.h"
#include "measure.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"
#include "support/temporaryFolder.h"

namespace {

// Compresses the bytes with a chain that has Flate as its only filter, at position 0. The callers
// must therefore name /FlateDecode in the dictionary of the stream that gets the result.
std::string flate(const std::string& bytes) {
    PDF_Base::PDFFilter chain;
    PDF_Base::FilterContTD filter;
    filter.type = FILTER_FLATE;
    chain.addFilter(0, filter);
    const auto encoded = *chain.encode({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
    return {encoded.begin(), encoded.end()};
}

// Pages with a content stream, a font and an image of random bytes each.
std::string makePdf(int pages, std::size_t imageBytes) {
    PdfBuilder pdf;
    // The fixed seed gives the same bytes in every run, so results of different runs can be
    // compared.
    std::mt19937 random(1);
    std::string kids;
    for (int page = 0; page < pages; ++page) {
        // Objects 1 and 2 are the catalog and the page tree, and each page takes the next four
        // numbers: page, contents, font, image. Page 0 has objects 3 to 6, page 1 has 7 to 10. A
        // fifth object per page would need a larger factor here, or the pages would overwrite each
        // other's objects.
        const int number = 3 + 4 * page;
        const auto reference = [number](int offset) { return std::to_string(number + offset) + " 0 R"; };
        std::string image(imageBytes, ' ');
        // Random bytes hardly shrink under Flate, so the size of the file follows from the
        // arguments: 200 pages with 500,000 bytes each give about 100 MB.
        for (char& byte : image) {
            byte = static_cast<char>(random());
        }
        kids += reference(0) + " ";
        pdf.objects[number] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents " + reference(1) +
                              "/Resources<</Font<</F " + reference(2) + ">>/XObject<</I " + reference(3) +
                              ">>>>>>";
        pdf.objects[number + 1] =
            streamObject("/Filter/FlateDecode",
                         flate("BT /F 12 Tf 50 50 Td (page " + std::to_string(page) + ") Tj ET /I Do"));
        pdf.objects[number + 2] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
        // The image is a single row of gray pixels with 8 bits each, so its decoded data has
        // exactly imageBytes bytes, and Width and data always agree.
        pdf.objects[number + 3] =
            streamObject("/Type/XObject/Subtype/Image/Width " + std::to_string(imageBytes) +
                             "/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Filter/FlateDecode",
                         flate(image));
    }
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R>>";
    // The page tree comes after the loop, because only then does `kids` name every page.
    pdf.objects[2] = "<</Type/Pages/Count " + std::to_string(pages) + "/Kids[" + kids + "]>>";
    return pdf.build();
}

// Merges the files into a new one, whose name comes first.
void mergeFiles(char** names, int count) {
    // Declared before `merged`, so the sources are destroyed after it and still exist while it is
    // saved. The pointers keep each document at its address when the vector grows.
    std::vector<std::unique_ptr<PDF_Base::PDFDocument>> sources;
    PDF_Base::PDFDocument merged;
    for (int i = 1; i < count; ++i) {
        sources.push_back(std::make_unique<PDF_Base::PDFDocument>());
        if (sources.back()->load(names[i]) != PDF_Base::LOAD_DONE) {
            throw std::runtime_error("a file cannot be read");
        }
        for (int page = 1; page <= sources.back()->getPageNum(); ++page) {
            merged.addPage(sources.back()->getPage(page));
        }
    }
    merged.save(names[0], false);
}

// Makes ten files of 100 pages, then lets this program and qpdf merge them, each in a process of
// its own. Both write merged.pdf, so the second replaces the result of the first.
void measureMerging(const TemporaryFolder& folder) {
    // With the target and ten files, the new process gets more than three arguments, which sends
    // main() to mergeFiles().
    std::vector<std::string> ours = {"/proc/self/exe", folder.file("merged.pdf")};
    std::vector<std::string> theirs = {"qpdf", "--empty", "--pages"};
    for (std::size_t i = 0; i < 10; ++i) {
        const std::string name = folder.file("part" + std::to_string(i) + ".pdf");
        // The images have 1000 to 1009 bytes, so no two files are equal.
        writeFile(name, makePdf(100, 1000 + i));
        ours.push_back(name);
        theirs.push_back(name);
    }
    theirs.insert(theirs.end(), {"--", folder.file("merged.pdf")});
    for (auto* const command : {&ours, &theirs}) {
        const Cost cost = costOf([command] {
            std::vector<char*> arguments;
            for (std::string& argument : *command) {
                arguments.push_back(argument.data());
            }
            // execvp() finds the end of the arguments by this null pointer.
            arguments.push_back(nullptr);
            execvp(arguments[0], arguments.data());
            // Reached only if the program could not be started. Without it, the child process
            // would go on with the benchmark of its parent.
            _exit(1);
        });
        std::printf("1000 pages of ten files merged by %s: %4.0f ms %3ld MB\n",
                    command == &ours ? "us" : "qpdf", cost.milliseconds, cost.megabytes);
    }
}

// Loads `count` copies of a document with one page, each from a stream of its own, before any
// clock starts. Only adding the pages and saving the result are timed.
void measureManyDocuments(int count, const std::string& target) {
    const std::string file = PdfBuilder::withPages(1).build();
    // Both vectors get their full size at once, so no stream or document moves after loading. The
    // streams come first and thus outlive the documents that were loaded from them.
    std::vector<std::istringstream> streams(static_cast<std::size_t>(count));
    std::vector<PDF_Base::PDFDocument> sources(streams.size());
    for (std::size_t i = 0; i < streams.size(); ++i) {
        streams[i].str(file);
        if (sources[i].load(streams[i]) != PDF_Base::LOAD_DONE) {
            throw std::runtime_error("a document cannot be read");
        }
    }
    PDF_Base::PDFDocument all;
    const double adding = milliseconds([&] {
        for (auto& source : sources) {
            all.addPage(source.getPage(1));
        }
    });
    const double saving = milliseconds([&] { all.save(target.c_str(), false); });
    std::printf("a page of each of %d documents: added %.0f ms, saved %.0f ms\n", count, adding, saving);
}

}  // namespace

int main(int argumentCount, char** arguments) {
    using PDF_Base::PDFDocument;
    // The number of arguments chooses the role of the process: three for one step on one file,
    // more for merging, fewer for the whole benchmark. A step gets the input file and then "page",
    // "half", "web" or the file to save to.
    if (argumentCount == 3) {
        // This process was started to do one of the measured steps. Each step runs in a newly started
        // program, because a mere fork would also count the memory in which the files were made.
        PDFDocument document;
        if (document.load(arguments[1]) != PDF_Base::LOAD_DONE) {
            return 1;
        }
        if (arguments[2] == std::string("page")) {
            float width, height;
            return document.getPage(100)->getPageSize(width, height) ? 0 : 1;
        }
        if (arguments[2] == std::string("half")) {
            // Goes from the last page to the first, so a deletion doesn't change the numbers of
            // the pages still to be deleted. Of 200 pages, this deletes 200, 198 and so on down to
            // 2, and keeps the odd ones.
            for (int page = document.getPageNum(); page > 0; page -= 2) {
                document.deletePage(page);
            }
            document.save((arguments[1] + std::string(".half")).c_str(), false);
            return 0;
        }
        if (arguments[2] == std::string("web")) {
            PDF_Linearizer::Linearization arrangement;
            document.save((arguments[1] + std::string(".web")).c_str(), arrangement);
            return 0;
        }
        document.save(arguments[2], false);
        return 0;
    }
    if (argumentCount > 3) {
        mergeFiles(arguments + 1, argumentCount - 1);
        return 0;
    }
    const TemporaryFolder folder;
    measureMerging(folder);
    const std::string out = folder.file("out.pdf");
    // The first file has many small pages, and the other two differ only in the size of their
    // images. This shows separately what the number of objects and the number of bytes cost.
    const struct {
        const char* name;
        int pages;
        std::size_t imageBytes;
    } files[] = {{"2000 pages", 2000, 100},
                 {"100 MB in 200 pages", 200, 500'000},
                 {"10 MB in 200 pages", 200, 50'000}};
    for (const auto& file : files) {
        const std::string in = folder.file("in.pdf");
        writeFile(in, makePdf(file.pages, file.imageBytes));
        const auto program = [&](const char* name, const std::string& last) {
            // Passes the program's name, the input and one more word, so this program sees three
            // arguments and does a single step. qpdf takes the same two words as its input and
            // output.
            return costOf([&] { execlp(name, name, in.c_str(), last.c_str(), nullptr); });
        };
        const Cost ours = program("/proc/self/exe", out);
        const Cost theirs = program("qpdf", out);
        const Cost web = program("/proc/self/exe", "web");
        const Cost theirWeb = costOf([&] {
            // "preserve" makes qpdf copy the stream data as it is, so its time is spent on
            // arranging the file and not on coding streams again.
            execlp("qpdf", "qpdf", "--linearize", "--stream-data=preserve", in.c_str(), out.c_str(), nullptr);
        });
        const Cost page = program("/proc/self/exe", "page");
        const Cost half = program("/proc/self/exe", "half");
        std::printf(
            "%-20s  save %4.0f ms %3ld MB   qpdf %4.0f ms %3ld MB   web %4.0f ms %3ld MB   "
            "qpdf %4.0f ms %3ld MB   one page %3.0f ms %3ld MB   "
            "without every second page %4.0f ms %3ld MB\n",
            file.name, ours.milliseconds, ours.megabytes, theirs.milliseconds, theirs.megabytes,
            web.milliseconds, web.megabytes, theirWeb.milliseconds, theirWeb.megabytes, page.milliseconds,
            page.megabytes, half.milliseconds, half.megabytes);
    }
    // If the work per document stays constant, 4000 documents take about four times as long as
    // 1000. A much larger factor means that the work for each document grows with their number.
    for (const int count : {1000, 4000}) {
        measureManyDocuments(count, out);
    }
}
