// Reads lines "name<TAB>dictionary<TAB>encoded file<TAB>decoded file". For each line, our filters
// decode the encoded file. When the result isn't the same as the decoded file, the line is reported.
#include <fstream>
#include <iostream>
#include <iterator>
#include <sstream>
#include <vector>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/object/objectText.h"

namespace {

std::vector<std::uint8_t> contentOf(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

int main() {
    std::string line;
    int different = 0;
    while (std::getline(std::cin, line)) {
        std::istringstream fields(line);
        std::string name, text, encoded, expected;
        std::getline(fields, name, '\t');
        std::getline(fields, text, '\t');
        std::getline(fields, encoded, '\t');
        std::getline(fields, expected, '\t');

        PDF_Base::PDFDictionary dictionary;
        std::istringstream source(text);
        readDictionary(source, dictionary);
        PDF_Base::PDFFilter chain;
        chain.read(&dictionary);
        std::vector<std::uint8_t> decoded;
        const int result = chain.decode(contentOf(encoded), decoded);
        if (result != 0 || decoded != contentOf(expected)) {
            std::cout << name << ": " << text << " gives " << result << " and " << decoded.size()
                      << " bytes\n";
            ++different;
        }
    }
    return different == 0 ? 0 : 1;
}
