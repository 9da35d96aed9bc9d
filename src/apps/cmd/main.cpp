#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

#include <csignal>
#include <iostream>
#include <vector>

#include "apps/cmd/run.h"
#include "platform/textEncoding.h"

int main(int count, char** words) {
    // A closed one would go to the first file that is opened, and a lost document would count as written.
    for (const int standard : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) {
        if (fcntl(standard, F_GETFD) < 0) {
            open("/dev/null", O_RDONLY);
        }
    }
    std::ios_base::sync_with_stdio(false);
    std::signal(SIGXFSZ, SIG_IGN);  // a file that grows too large is a failed write, which cleans up
    // Buffers for the streams of a document come and go: don't give their memory back each time.
    mallopt(M_MMAP_THRESHOLD, 16 << 20);
    mallopt(M_TRIM_THRESHOLD, 16 << 20);
    quillmark::useUtf8WhenUnset();
    const std::vector<std::string> arguments(words + (count > 0 ? 1 : 0), words + count);
    return quillmark::cmd::run(arguments, std::cin, std::cout, std::cerr,
                               {.input = isatty(STDIN_FILENO) != 0, .output = isatty(STDOUT_FILENO) != 0});
}
