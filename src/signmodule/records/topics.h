#pragma once

namespace PdfDigSigSub {

// What a reason or a warning is about, when programs know more to say than the module. The module's sentences
// name no options, because each program has its own: a program adds what its users can do.
enum class Topic {
    OTHER,
    BOTH_PASSWORDS,     // the document has a password for opening and another one for its owner
    DOCUMENT_KEY,       // the document is for owners of certificates, and the key of none of them was given
    CLOSED_SETTINGS,    // the user can't get to his settings
    FIXED_PROTECTION,   // a signed document can't be protected any more
    FIXED_ARRANGEMENT,  // a signed document can't be arranged for the web any more
    MISSING_AUTHORITY,  // the signature leaves out an authority between the signer and the root
};

}  // namespace PdfDigSigSub
