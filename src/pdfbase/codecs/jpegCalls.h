#pragma once

#include <cstdio>

// The headers of libjpeg need the declarations of <cstdio>.
#include <jerror.h>
#include <jpeglib.h>

#include "platform/guardedCall.h"

namespace PDF_Base {

// Runs functions of libjpeg, for reading and for writing. When a function fails, libjpeg normally prints a
// message and ends the program. With this class nothing is printed, and run() returns false.
class JpegCalls {
public:
    // This object and `info` must not be moved while the library is used.
    template <typename Info>
    explicit JpegCalls(Info& info) {
        info.err = jpeg_std_error(&errors_);
        errors_.error_exit = [](j_common_ptr failing) { fail(failing); };
        errors_.output_message = [](j_common_ptr) {};
        info.client_data = this;
    }
    JpegCalls(const JpegCalls&) = delete;
    JpegCalls& operator=(const JpegCalls&) = delete;

    // Runs `work`, which calls libjpeg. Returns false when libjpeg fails. Nothing that needs a destructor may
    // be made in `work`, because the destructor wouldn't be called after a failure.
    template <typename Work>
    bool run(const Work& work) {
        return quillmark::runGuarded(failed_, work);
    }
    // Callbacks of libjpeg call this function to end `work`. run() then returns false.
    [[noreturn]] static void fail(j_common_ptr info) {
        std::longjmp(static_cast<JpegCalls*>(info->client_data)->failed_, 1);
    }

    // Makes run() fail when the picture has more than `most` scans. For each scan, libjpeg goes through the
    // whole picture, even when the scan has almost no data. Call this function after jpeg_read_header().
    void refuseScansAfter(jpeg_decompress_struct& info, int most) {
        mostScans_ = most;
        progress_.progress_monitor = [](j_common_ptr reading) {
            if (reinterpret_cast<j_decompress_ptr>(reading)->input_scan_number >
                static_cast<JpegCalls*>(reading->client_data)->mostScans_) {
                fail(reading);
            }
        };
        info.progress = &progress_;
    }

private:
    jpeg_error_mgr errors_{};
    jpeg_progress_mgr progress_{};
    std::jmp_buf failed_;
    int mostScans_ = 0;
};

}  // namespace PDF_Base
