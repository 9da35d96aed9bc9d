#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <list>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "support/environmentVariable.h"

// An http server on a free port of 127.0.0.1 for the duration of a test. A handler answers each request. It
// can also give wrong or incomplete answers, to test how clients handle them. The environment variable
// no_proxy contains the server's address, so that clients don't use a proxy.
//
//     LocalHttpServer server([](const auto&) { return LocalHttpServer::Reply{.body = "hello"}; });
//     fetchHttp({.address = server.address("/greeting")});
class LocalHttpServer {
public:
    struct Request {
        std::string method;
        std::string target;  // "/path?query"
        std::vector<std::pair<std::string, std::string>> headers;
        std::string body;

        std::string header(const std::string& name) const;  // any letter case; empty when missing
    };

    struct Reply {
        int status = 200;
        std::vector<std::pair<std::string, std::string>> headers{};  // e.g. {"Location", "/other"}
        std::string body{};
        bool chunked = false;                     // sends the body in chunks, without a Content-Length
        std::optional<std::size_t> closeAfter{};  // closes the connection after so many bytes of the body
        bool silent = false;                      // sends nothing, but keeps the connection open
        std::chrono::milliseconds perByte{0};     // waits before each byte of the body
        bool keepOpen = false;  // the connection stays open until the client closes it or the server ends
        std::string raw{};      // if not empty, sent in place of the status, headers and body
    };

    using Handler = std::function<Reply(const Request&)>;  // called in threads of the server

    explicit LocalHttpServer(Handler handler);
    ~LocalHttpServer();
    LocalHttpServer(const LocalHttpServer&) = delete;
    LocalHttpServer& operator=(const LocalHttpServer&) = delete;

    int port() const { return port_; }
    std::string address(const std::string& target = "/") const;
    std::vector<Request> requests() const;  // those received so far

    // When more than `bytes` of a request's body have arrived and the body isn't complete yet, the server
    // closes the connection without an answer.
    void refuseBodiesOver(std::size_t bytes) { largestBody_ = bytes; }

private:
    void accept();
    void serve(int connection);
    std::optional<Request> receive(int connection) const;
    void answer(int connection, const Reply& reply) const;
    bool waitFor(int connection, short events, std::chrono::milliseconds limit) const;
    bool send(int connection, const std::string& bytes) const;

    Handler handler_;
    EnvironmentVariable noProxy_;
    int listener_ = -1;
    int stop_ = -1;  // an eventfd that becomes readable when the server ends
    int port_ = 0;
    std::atomic<std::size_t> largestBody_{SIZE_MAX};
    mutable std::mutex mutex_;
    std::vector<Request> requests_;
    std::list<std::thread> connections_;
    std::thread acceptor_;
};
