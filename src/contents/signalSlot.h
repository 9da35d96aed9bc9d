#pragma once

#include <concepts>
#include <cstddef>
#include <functional>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

#include "contents/export.h"

namespace PDF_Base {

// Connects an event with its handlers: a Signal calls the slots that it is connected to, with up to five
// numbers. Either side may be destroyed first; its connections end with it. The name of a signal or slot
// isn't copied, so the text must exist as long as the signal or slot.
class PDFCONTENT_EXPORT SignalEndpoint {
public:
    virtual ~SignalEndpoint();
    SignalEndpoint(const SignalEndpoint&) = delete;
    SignalEndpoint& operator=(const SignalEndpoint&) = delete;

    virtual bool isValid() const { return true; }
    template <std::same_as<int>... Arguments>
    int operator()(Arguments... arguments) {
        static_assert(sizeof...(Arguments) <= 5);
        const int values[] = {arguments..., 0};  // an array can't be empty
        return call({values, sizeof...(Arguments)});
    }

    const char* getName() const { return name_; }
    const std::vector<SignalEndpoint*>& getPeers() const { return peers_; }

    // Connects a signal with a slot, in either order. Does nothing when isValid() is false for the slot, or
    // when both are signals or both are slots. If `atEnd` is false, the slot is called before the slots that
    // are connected already.
    friend PDFCONTENT_EXPORT void connect(SignalEndpoint& first, SignalEndpoint& second, bool atEnd);

protected:
    enum Kind { SLOT = 0, SIGNAL = 1 };

    SignalEndpoint(Kind kind, const char* name) : kind_(kind), name_(name) {}
    void setName(const char* name) { name_ = name; }
    bool isConnectedTo(const SignalEndpoint* other) const;
    virtual int call(std::span<const int> arguments) = 0;

private:
    friend class Signal;
    void add(SignalEndpoint* peer, bool atEnd);

    std::vector<SignalEndpoint*> peers_;  // not owned
    Kind kind_;
    const char* name_;
};

// Calls a member function of an object.
class PDFCONTENT_EXPORT Slot : public SignalEndpoint {
public:
    Slot() : SignalEndpoint(SLOT, "Uninitialized-Slot") {}

    // The function has to take as many numbers as the signal sends. Otherwise it isn't called, and the slot
    // answers 0.
    template <class T, class Result, std::same_as<int>... Arguments>
    void bind(T* object, Result (T::*function)(Arguments...), const char* name) {
        callback_ = nullptr;
        if (!object || !function) {
            return;
        }
        setName(name);
        callback_ = [object, function](std::span<const int> values) {
            return values.size() == sizeof...(Arguments)
                       ? invoke(object, function, values, std::index_sequence_for<Arguments...>())
                       : 0;
        };
    }
    bool isValid() const override { return callback_ != nullptr; }

private:
    int call(std::span<const int> arguments) override { return callback_ ? callback_(arguments) : 0; }

    template <class T, class Function, std::size_t... Index>
    static int invoke(T* object, Function function, [[maybe_unused]] std::span<const int> values,
                      std::index_sequence<Index...>) {
        if constexpr (std::is_void_v<decltype((object->*function)(values[Index]...))>) {
            (object->*function)(values[Index]...);
            return 0;
        } else {
            return (object->*function)(values[Index]...);
        }
    }

    std::function<int(std::span<const int>)> callback_;
};

// Calling a signal calls its slots in order and returns the result that the combiner has made. The next call
// begins with this result.
class PDFCONTENT_EXPORT Signal : public SignalEndpoint {
public:
    // Called after each slot with the result so far and the answer of the slot. May change the result.
    // Returns false when no further slot is to be called.
    using Combiner = std::function<bool(int& result, int answer)>;

    explicit Signal(
        const char* name, Combiner combiner = [](int&, int) { return true; })
        : SignalEndpoint(SIGNAL, name), combiner_(std::move(combiner)) {}

private:
    int call(std::span<const int> arguments) override;

    Combiner combiner_;
    int result_ = 0;
};

}  // namespace PDF_Base
