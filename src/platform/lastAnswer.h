#pragma once

// For the project's own sources; not installed.

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/threadObject.h"

namespace quillmark {

// What the last request of a client has given, for clients that several threads use at the same time. A
// thread is told about its own last request. A thread that has made none is told about the newest one.
template <typename Answer>
class LastAnswer {
public:
    LastAnswer() = default;
    // The copy begins with the answer that this thread sees.
    LastAnswer(const LastAnswer& other) : newest_(std::make_shared<Newest>(other.get())) {}
    LastAnswer& operator=(const LastAnswer& other) {
        newest_ = std::make_shared<Newest>(other.get());
        return *this;
    }
    ~LastAnswer() = default;

    void set(Answer answer) const {
        auto given = std::make_shared<const Answer>(std::move(answer));
        auto& own = ofThread();
        std::erase_if(own, [this](const auto& entry) {
            const auto client = entry.first.lock();
            return !client || client == newest_;
        });
        own.emplace_back(newest_, given);
        const std::lock_guard lock(newest_->mutex);
        newest_->answer = std::move(given);
    }

    std::shared_ptr<const Answer> get() const {  // never null
        for (const auto& [client, answer] : ofThread()) {
            if (client.lock() == newest_) {
                return answer;
            }
        }
        const std::lock_guard lock(newest_->mutex);
        return newest_->answer;
    }

private:
    struct Newest {
        Newest() : answer(std::make_shared<const Answer>()) {}
        explicit Newest(std::shared_ptr<const Answer> first) : answer(std::move(first)) {}

        std::mutex mutex;
        std::shared_ptr<const Answer> answer;
    };
    using Answers = std::vector<std::pair<std::weak_ptr<Newest>, std::shared_ptr<const Answer>>>;

    static Answers& ofThread() {
        return threadObject([] { return Answers(); });
    }

    std::shared_ptr<Newest> newest_ = std::make_shared<Newest>();
};

}  // namespace quillmark
