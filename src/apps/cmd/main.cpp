#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

#include <csignal>
#include <iostream>
#include <vector>

#include "apps/cmd/run.h"

int main(int count, char** words) {
    // A standard stream that is closed is opened on /dev/null for reading, so that writing to the stream
    // fails. Otherwise the next file that the program opens would take the place of the stream, and a
    // document could be written into that file by mistake.
    for (const int standard : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) {
        if (fcntl(standard, F_GETFD) < 0) {
            open("/dev/null", O_RDONLY);
        }
    }
    std::ios_base::sync_with_stdio(false);
    // When a file becomes too large, writing to it then fails. Otherwise the signal would end the program.
    std::signal(SIGXFSZ, SIG_IGN);
    // Keeps the memory of streams' buffers, which are made and freed often, instead of giving it back to the
    // system each time.
    mallopt(M_MMAP_THRESHOLD, 16 << 20);
    mallopt(M_TRIM_THRESHOLD, 16 << 20);
    const std::vector<std::string> arguments(words + (count > 0 ? 1 : 0), words + count);
    return quillmark::cmd::run(arguments, std::cin, std::cout, std::cerr,
                               {.input = isatty(STDIN_FILENO) != 0, .output = isatty(STDOUT_FILENO) != 0});
}
