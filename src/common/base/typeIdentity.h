#pragma once

// Defines the type id of a class below LxObjectBase; write it as the first line of the class's public part.
// `Base` is the class whose ids isA() also accepts, which is not always the class that it derives from.
#define TRELCOMMON_TYPE(Class, Base, id)              \
    static unsigned getStaticTypeID() {               \
        return id;                                    \
    }                                                 \
    unsigned getTypeID() const override {             \
        return id;                                    \
    }                                                 \
    bool isA(unsigned typeId) const override {        \
        return typeId == (id) || Base::isA(typeId);   \
    }                                                 \
    icu::UnicodeString getTypeName() const override { \
        return u"" #Class;                            \
    }
