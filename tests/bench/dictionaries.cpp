// Measures how long it takes to store 1,000,000 dictionary entries and to look each of them up, and how much
// memory the program needs. At first the entries are in 100,000 small dictionaries, as in real files, and
// then in a single dictionary.

#include <cstdio>
#include <string>
#include <vector>

#include "measure.h"
#include "pdfbase/object/dictionary.h"

using namespace PDF_Base;

int main() {
    constexpr int entries = 1000000;
    for (const int each : {10, entries}) {
        std::vector<std::string> names;
        for (int i = 0; i < each; ++i) {
            names.push_back("/Name" + std::to_string(i));
        }
        std::vector<PDFSmartPtr<PDFDictionary>> dictionaries(entries / each);
        const double build = milliseconds([&] {
            for (auto& dictionary : dictionaries) {
                dictionary = makeObject<PDFDictionary>();
                for (const std::string& name : names) {
                    dictionary->store(name, new PDFNumeric(1));
                }
            }
        });
        long found = 0;
        const double find = milliseconds([&] {
            for (const auto& dictionary : dictionaries) {
                for (const std::string& name : names) {
                    found += numberIn(dictionary->getValueOf(name))->getInt();
                }
            }
        });
        std::printf(
            "%d entries in each dictionary: built in %.0f ms, %ld found in %.0f ms, peak memory %ld MiB\n",
            each, build, found, find, peakMemory());
    }
}
