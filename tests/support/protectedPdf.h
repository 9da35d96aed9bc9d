#pragma once

#include <string>
#include <vector>

// The file as qpdf protects it. `options` are its key length and what follows that.
std::string protectPdf(const std::string& file, const std::string& userPassword,
                       const std::string& ownerPassword, const std::vector<std::string>& options = {"128"});

// How qpdf sees a file that it opens with this password: the handler's revision (4 is AES), /P, and whose
// password it is, as in "R3 P-4 owner" or "R3 P-4 owner user". "plain" when the file isn't encrypted,
// "closed" when the password is wrong.
std::string protectionOf(const std::string& file, const std::string& password);
