#pragma once

#include <string>
#include <vector>

// Runs CertificateProtection.java with these arguments and gives what it printed. Throws when it fails.
std::string runPdfBox(std::vector<std::string> arguments);
