#pragma once

#include <string>
#include <vector>

// Protects the file with qpdf. `options` are the arguments that follow the passwords. The first one is the
// length of the key.
std::string protectPdf(const std::string& file, const std::string& userPassword,
                       const std::string& ownerPassword, const std::vector<std::string>& options = {"128"});

// How qpdf sees a file that it opens with this password: the handler's revision, /P, and whose password it
// is, as in "R3 P-4 owner" or "R3 P-4 owner user". "plain" when the file isn't encrypted, "closed" when the
// password is wrong.
std::string protectionOf(const std::string& file, const std::string& password);
