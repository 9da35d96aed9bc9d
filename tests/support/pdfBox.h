#pragma once

#include <string>
#include <vector>

// Runs CertificateProtection.java with these arguments and returns what it printed. Throws when it fails.
std::string runPdfBox(std::vector<std::string> arguments);

// What PDFBox finds in these files that PDF/A-1b doesn't allow, a line for each fault.
std::string archiveFaults(std::vector<std::string> paths);
