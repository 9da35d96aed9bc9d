// Measures LxMemStream over a source that can't seek: the time and memory for reading everything in order,
// and the time for 1,000,000 random seeks, each with a read of 8 bytes. A seek should take as long in much
// data as in little.

#include <cstdio>
#include <random>
#include <vector>

#include "common/streams/LxMemStream.h"
#include "measure.h"

using TrelCommon::LxMemStream;

namespace {

class Zeros : public std::streambuf {
public:
    explicit Zeros(std::int64_t size) : left_(size), buffer_(65536) {}

protected:
    int_type underflow() override {
        const std::int64_t count = std::min<std::int64_t>(left_, static_cast<std::int64_t>(buffer_.size()));
        left_ -= count;
        setg(buffer_.data(), buffer_.data(), buffer_.data() + count);
        return count ? traits_type::to_int_type(*gptr()) : traits_type::eof();
    }

private:
    std::int64_t left_;
    std::vector<char> buffer_;
};

std::int64_t readAll(LxMemStream& stream) {
    std::vector<char> piece(10000);
    std::int64_t total = 0;
    do {
        stream.read(piece.data(), static_cast<std::streamsize>(piece.size()));
        total += stream.gcount();
    } while (stream);
    return total;
}

}  // namespace

int main() {
    constexpr std::int64_t mebibyte = 1 << 20;
    // The stream that doesn't keep its data comes first, because the peak of the process's memory never falls
    // again.
    for (const bool keep : {false, true}) {
        Zeros zeros(256 * mebibyte);
        std::istream source(&zeros);
        LxMemStream stream(&source);
        stream.setKeepMemory(keep);
        std::int64_t total = 0;
        const double time = milliseconds([&] { total = readAll(stream); });
        std::printf("read %ld MiB, keep memory %s: %.0f ms, peak memory %ld MiB\n",
                    static_cast<long>(total / mebibyte), keep ? "on" : "off", time, peakMemory());
    }
    for (const std::int64_t size : {1, 16, 256}) {
        Zeros zeros(size * mebibyte);
        std::istream source(&zeros);
        LxMemStream stream(&source);
        const std::int64_t length = stream.length();
        std::mt19937_64 random;
        std::uniform_int_distribution<std::int64_t> position(0, length - 8);
        const double time = milliseconds([&] {
            char bytes[8];
            for (int i = 0; i < 1000000; ++i) {
                stream.seekg(position(random)).read(bytes, sizeof bytes);
            }
        });
        std::printf("1,000,000 seeks in %ld MiB: %.0f ms%s\n", static_cast<long>(size), time,
                    stream ? "" : ", but a read failed");
    }
}
