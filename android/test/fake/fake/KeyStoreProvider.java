package fake;
import java.security.*;
import java.security.cert.Certificate;
import java.util.*;
/** The phone's key store, played by ordinary keys that last as long as the test. */
public final class KeyStoreProvider extends Provider {
    public static KeyPair pair;
    /** So many times it gives no key; until the last time it doesn't even know of one. */
    public static int busy;
    public KeyStoreProvider() {
        super("AndroidKeyStore", "1", "");
        put("KeyStore.AndroidKeyStore", Store.class.getName());
        put("KeyPairGenerator.RSA", Pairs.class.getName());
    }
    public static final class Pairs extends KeyPairGeneratorSpi {
        public void initialize(int size, SecureRandom r) {}
        public void initialize(java.security.spec.AlgorithmParameterSpec s, SecureRandom r) {}
        public KeyPair generateKeyPair() {
            try {
                KeyPairGenerator g = KeyPairGenerator.getInstance("RSA", "SunRsaSign");
                g.initialize(2048);
                return pair = g.generateKeyPair();
            } catch (GeneralSecurityException e) { throw new IllegalStateException(e); }
        }
    }
    public static final class Store extends KeyStoreSpi {
        public Key engineGetKey(String a, char[] p) { return pair == null || busy > 0 && busy-- > 0 ? null : pair.getPrivate(); }
        public Certificate engineGetCertificate(String a) {
            return new Certificate("X") {
                public byte[] getEncoded() { return null; }
                public void verify(PublicKey k) {}
                public void verify(PublicKey k, String p) {}
                public String toString() { return ""; }
                public PublicKey getPublicKey() { return pair.getPublic(); }
            };
        }
        public void engineLoad(java.io.InputStream i, char[] p) {}
        public Certificate[] engineGetCertificateChain(String a) { return null; }
        public Date engineGetCreationDate(String a) { return null; }
        public void engineSetKeyEntry(String a, Key k, char[] p, Certificate[] c) {}
        public void engineSetKeyEntry(String a, byte[] k, Certificate[] c) {}
        public void engineSetCertificateEntry(String a, Certificate c) {}
        public void engineDeleteEntry(String a) { pair = null; }
        public Enumeration<String> engineAliases() { return Collections.emptyEnumeration(); }
        public boolean engineContainsAlias(String a) { return pair != null && !(busy > 1 && busy-- > 1); }
        public int engineSize() { return 0; }
        public boolean engineIsKeyEntry(String a) { return true; }
        public boolean engineIsCertificateEntry(String a) { return false; }
        public String engineGetCertificateAlias(Certificate c) { return null; }
        public void engineStore(java.io.OutputStream o, char[] p) {}
    }
}
