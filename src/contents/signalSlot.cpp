/*
 * Keeps each connection in the peer lists of both ends, so that an endpoint being destroyed can
 * remove itself from the other side.
 */
#include "contents/signalSlot.h"

#include <algorithm>

namespace PDF_Base {

SignalEndpoint::~SignalEndpoint() {
    for (SignalEndpoint* const peer : peers_) {
        std::erase(peer->peers_, this);
    }
}

bool SignalEndpoint::isConnectedTo(const SignalEndpoint* other) const {
    return std::find(peers_.begin(), peers_.end(), other) != peers_.end();
}

// A second connection of the same pair changes nothing, not even the order.
void SignalEndpoint::add(SignalEndpoint* peer, bool atEnd) {
    if (!isConnectedTo(peer)) {
        peers_.insert(atEnd ? peers_.end() : peers_.begin(), peer);
    }
}

void connect(SignalEndpoint& first, SignalEndpoint& second, bool atEnd) {
    if (first.kind_ != second.kind_ && first.isValid() && second.isValid()) {
        second.add(&first, atEnd);
        first.add(&second, atEnd);
    }
}

int Signal::call(std::span<const int> arguments) {
    // A slot may destroy other slots while it runs.
    const std::vector<SignalEndpoint*> slots = getPeers();
    for (SignalEndpoint* const slot : slots) {
        // A slot that has gone is no longer a peer and is skipped; its pointer is only compared,
        // not followed.
        if (isConnectedTo(slot) && !combiner_(result_, slot->call(arguments))) {
            break;
        }
    }
    return result_;
}

}  // namespace PDF_Base
