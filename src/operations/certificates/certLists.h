#pragma once

#include <memory>
#include <string>
#include <vector>

#include "operations/certificates/certInfo.h"

namespace QMPlexaCP {

class QMPLEXACP_EXPORT QmCertInfos {
public:
    QmCertInfos();
    QmCertInfos(const QmCertInfos&);
    QmCertInfos& operator=(const QmCertInfos&);
    ~QmCertInfos();

    void clear();
    void add(const QmCertInfo& certificate);
    bool empty() const;
    int size() const;
    const QmCertInfo& operator[](int index) const;  // the index must be below size()

private:
    std::vector<QmCertInfo> certificates_;
};

class QMPLEXACP_EXPORT QmCertStrings {
public:
    QmCertStrings();
    QmCertStrings(const QmCertStrings&);
    QmCertStrings& operator=(const QmCertStrings&);
    ~QmCertStrings();

    void clear();
    void add(const std::string& text);
    bool empty() const;
    int size() const;
    const std::string& operator[](int index) const;  // the index must be below size()

private:
    std::vector<std::string> texts_;
};

// A certificate store that is always empty. Use QmWindowsStore for the certificates of the user.
class QMPLEXACP_EXPORT QmCertStore {
public:
    QmCertStore();
    QmCertStore(const QmCertStore&) = delete;
    QmCertStore& operator=(const QmCertStore&) = delete;
    ~QmCertStore();

private:
    std::unique_ptr<PDF_DigSign::PDFCertStore> store_;
};

}  // namespace QMPlexaCP
