#pragma once

#include <string>
#include <vector>

// Runs CertificateProtection.java with these arguments and returns what it printed. Throws when it fails.
std::string runPdfBox(std::vector<std::string> arguments);

// Lets PDFBox check whether these files are valid PDF/A-1b. Returns a line for each fault, and an empty text
// when there is none.
std::string archiveFaults(std::vector<std::string> paths);
