#pragma once

#include <cstddef>
#include <string>

// A new folder for a test, removed with everything in it at the end of the scope.
class TemporaryFolder {
public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::string& path() const { return path_; }
    std::string file(const std::string& name) const { return path_ + "/" + name; }

private:
    std::string path_;
};

// Read and write the whole content of a small file; both throw when that fails.
std::string readFile(const std::string& path);
void writeFile(const std::string& path, const std::string& content);

// The permissions of a file, and the number of files and folders directly in a folder.
unsigned modeOf(const std::string& path);
std::size_t filesIn(const std::string& folder);
