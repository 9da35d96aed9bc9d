/*
 * Gives tests a scratch folder and small file helpers. The folder lives as long as its
 * TemporaryFolder object; the helpers take full paths, such as TemporaryFolder::file() builds.
 */
#include "support/temporaryFolder.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

TemporaryFolder::TemporaryFolder() {
    path_ = (std::filesystem::temp_directory_path() / "quillmark-test-XXXXXX").string();
    // mkdtemp() writes the unique name over the six X in path_ itself, so path_ is final only
    // after this call.
    if (!mkdtemp(path_.data())) {
        throw std::runtime_error("cannot make a temporary folder");
    }
}

TemporaryFolder::~TemporaryFolder() {
    // With an error code remove_all() reports file errors without throwing, which would end the
    // program in a destructor.
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
}

std::string readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::ostringstream content;
    // Inserting an empty buffer sets the fail bit, so peek() lets an empty file through as "".
    if (!file || (file.peek() != EOF && !(content << file.rdbuf()))) {
        throw std::runtime_error("cannot read " + path);
    }
    return content.str();
}

void writeFile(const std::string& path, const std::string& content) {
    std::ofstream file(path, std::ios::binary);
    if (!file.write(content.data(), static_cast<std::streamsize>(content.size())).flush()) {
        throw std::runtime_error("cannot write " + path);
    }
}

unsigned modeOf(const std::string& path) {
    return static_cast<unsigned>(std::filesystem::status(path).permissions());
}

std::size_t filesIn(const std::string& folder) {
    return static_cast<std::size_t>(
        std::distance(std::filesystem::directory_iterator(folder), std::filesystem::directory_iterator()));
}
