/*
 * Takes one certificate through its life in a store: a PKCS #12 container is imported, the
 * certificate is looked up by name and by hash, its chain is built, and it is deleted. The steps
 * share one store and need this order, since each lookup relies on the import and the last one on
 * the deletion.
 */
#include "operations/certificates/windowsStore.h"

#include <gtest/gtest.h>

#include <sstream>

#include "support/testPki.h"
#include "support/userStores.h"

using namespace QMPlexaCP;

TEST(WindowsStore, ImportsFindsAndDeletes) {
    const UserStores stores;
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    QmWindowsStore store;
    std::istringstream container(
        makePkcs12(TestPki::japaneseName(), "secret", {&TestPki::intermediate(), &TestPki::root()}));
    QmCertInfo imported = store.importP12File(container, "secret");
    ASSERT_TRUE(imported.getHasPrivateKey());

    EXPECT_EQ(store.selectCertByName("太郎", STORE_PERSONAL).size(), 1);
    EXPECT_EQ(store.selectCertByName(nullptr, STORE_ADDRESS_BOOK).size(), 0);
    // The hash comes from the import, so this lookup ties the entry in the store to the
    // certificate that was just read.
    const QmCertInfo found = store.selectCertByHash(imported.getHash(), STORE_PERSONAL);
    EXPECT_TRUE(found.getHasPrivateKey() && found.getWindowsCert());
    EXPECT_FALSE(store.selectCertByHash("00", STORE_PERSONAL).getHasCetificate());
    EXPECT_FALSE(store.selectDialog(nullptr, nullptr, 28, nullptr, STORE_PERSONAL).getHasCetificate());

    QmCertInfos chain;
    EXPECT_NE(store.getChain(found, chain), CHAIN_BROKEN);
    EXPECT_EQ(chain.size(), 3);
    EXPECT_EQ(store.getChain(QmCertInfo(), chain), CHAIN_BROKEN);
    // The failed call leaves the three entries of the earlier chain in place.
    EXPECT_EQ(chain.size(), 3);

    EXPECT_TRUE(store.deleteCert(imported));
    EXPECT_FALSE(store.selectCertByHash(found.getHash(), STORE_PERSONAL).getHasCetificate());
}
