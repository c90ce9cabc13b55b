/*
 * Writes models to a file and reads them back: as they are, damaged, or in a run with other
 * settings. The names for input and output are the same, so a test can change the file between
 * writing and reading. A refusal shows as a RunEnd. Several tests overwrite bytes at computed
 * places and therefore depend on the order and lengths of the blocks that Transfer lays down.
 */
#include "tarpan/models/binary_model_file.hpp"

#include <cstdint>
#include <cstring>
#include <filesystem>
#include <functional>
#include <limits>

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/models/gamma_categories.hpp"
#include "tarpan/models/model_start.hpp"
#include "tarpan/models/reversible_model.hpp"
#include "tarpan/models/site_rates.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/records/testing/small_data.hpp"

namespace tarpan {
namespace {

class BinaryModelFileTest : public common::ProgramTest {
 protected:
  // The file names are global, so they are cleared before and after a test to keep them from
  // reaching another one.
  void SetUp() override {
    runFiles = {};
    runFiles.binaryModelParamsOutputFileName = runFiles.binaryModelParamsInputFileName =
        (Folder() / "model").string();
  }
  void TearDown() override { runFiles = {}; }

  treeInstance Start(const std::string& columns = "ACGTACGT") {
    // Eight DNA columns and three multi-state ones make 11 sites. The blocks for patterns are one
    // longer, which is where the 12 in the places below comes from.
    treeInstance tr =
        MakeSmallData(threads_, {{DNA_DATA, {columns, columns}}, {GENERIC_32, {"012", "012"}, 3}});
    initModel(tr, {});
    return tr;
  }
  // As a fit leaves it.
  treeInstance Fitted() {
    treeInstance tr = Start();
    partitionInfo& partition = tr.partitionData[0];
    partition.substitutionRates = {1, 2, 3, 4, 5, 6};
    // The eigenvectors and tip vectors follow from the rates and have to be made anew once these
    // change.
    initReversibleGTR(tr, 0);
    partition.alpha = 0.3;
    partition.gammaRates = makeGammaCats(partition.alpha);
    partition.perSiteRates = {0.5, 2.0, 0.1};
    partition.numberOfCategories = 3;
    // The first eight entries belong to the DNA partition and point into its three rates; the last
    // three belong to the other partition.
    tr.cdta.rateCategory = {0, 1, 2, 1, 0, 0, 0, 0, 0, 0, 0};
    updatePerSiteRates(tr, true);
    return tr;
  }

 private:
  OneThread threads_;
};

TEST_F(BinaryModelFileTest, BringsTheFittedModelBack) {
  const treeInstance fitted = Fitted();
  writeBinaryModel(fitted);
  // A tree that was never fitted, so what agrees below has come through the file.
  treeInstance tr = Start();
  readBinaryModel(tr);
  const partitionInfo& partition = tr.partitionData[0];
  EXPECT_EQ(partition.eigenValues, fitted.partitionData[0].eigenValues);
  EXPECT_EQ(partition.tipVectors, fitted.partitionData[0].tipVectors);
  EXPECT_EQ(partition.gammaRates, fitted.partitionData[0].gammaRates);
  EXPECT_EQ(tr.fracchange, fitted.fracchange);
  // These rates aren't in the file. Reading takes them from the rates of the patterns and passes
  // them through updatePerSiteRates again, so they are compared up to rounding.
  EXPECT_THAT(partition.perSiteRates,
              testing::Pointwise(testing::DoubleEq(), fitted.partitionData[0].perSiteRates));
  EXPECT_EQ(tr.shares[0].partitions[0].rateCategory, fitted.shares[0].partitions[0].rateCategory);
}

TEST_F(BinaryModelFileTest, KeepsDamagedEigenDataOut) {
  const treeInstance fitted = Fitted();
  writeBinaryModel(fitted);
  std::string file = Read("model");
  const double damage = 0.123;
  // The blocks for sites take 20 bytes per column: 4 for the category, with the flag for own
  // lengths in the last place, and 8 for each of two rates. Behind these 240 bytes come 4 gamma
  // rates and 3 eigenvalues, so this hits the sixth number of the eigenvectors.
  std::memcpy(&file[20 * 12 + (4 + 3 + 5) * 8], &damage, sizeof damage);  // in the eigenvectors
  Write("model", file);
  treeInstance tr = Start();
  // The damaged number is finite and passes, because the eigenvectors are computed from the rates
  // and frequencies and those of the file are dropped.
  readBinaryModel(tr);
  EXPECT_EQ(tr.partitionData[0].eigenVectors, fitted.partitionData[0].eigenVectors);
}

TEST_F(BinaryModelFileTest, HasTheSizeOfItsAlignmentAndDataTypes) {
  OneThread threads;
  treeInstance tr = MakeSmallData(threads, {{DNA_DATA, {"ACGT"}}});
  tr.rdta.sites = 1000;  // of four patterns
  initModel(tr, {});
  writeBinaryModel(tr);
  // The blocks go by sites, not patterns: 1001 columns of 20 bytes are 20,020, and the DNA
  // partition adds 111 doubles, which are 888 bytes.
  EXPECT_EQ(std::filesystem::file_size(runFiles.binaryModelParamsOutputFileName), 20'908U);
}

struct DamageCase {
  std::string name;
  std::function<void(std::string&)> damage;
};

TEST_F(BinaryModelFileTest, RefusesWhatIsNotAModelOfThisAlignment) {
  constexpr std::size_t kColumns = 12;
  // The type of the value decides how many bytes are overwritten, so categories need a 32-bit
  // integer and all else a double.
  const auto put = [](std::size_t place, auto value) {
    return [=](std::string& file) { std::memcpy(&file[place], &value, sizeof value); };
  };
  const std::vector<DamageCase> cases = {
      {"cut", [](std::string& file) { file.pop_back(); }},
      {"longer", [](std::string& file) { file += '\0'; }},
      {"a negative category", put(4, std::int32_t{-1})},
      {"a category that no run has", put(4, std::int32_t{1'000'000})},
      {"a site without a rate", put(4 * kColumns, 0.0)},
      {"a gamma rate that isn't a number",
       put(20 * kColumns, std::numeric_limits<double>::quiet_NaN())},
      {"a negative eigenvalue", put(20 * kColumns + 4 * 8, -1.0)},
      {"frequencies of more than 1", put(20 * kColumns + (4 + 3 + 16 + 12) * 8, 0.9)},
  };
  // The places in the cases are those of this model: byte 4 is the category of the second pattern,
  // byte 48 the rate of the first one, and byte 240 the first gamma rate. The frequency of 0.9
  // replaces one of four that are 0.25, which makes the sum 1.65.
  writeBinaryModel(Fitted());
  const std::string whole = Read("model");
  for (const DamageCase& test : cases) {
    SCOPED_TRACE(test.name);
    std::string damaged = whole;
    test.damage(damaged);
    Write("model", damaged);
    // Reading overwrites the tree before it checks the values, so each case needs a new one.
    treeInstance tr = Start();
    EXPECT_THROW(readBinaryModel(tr), RunEnd);
  }
  // One column less makes the expected file 20 bytes shorter, and the bytes left over are refused.
  treeInstance other = Start("ACGTACG");
  Write("model", whole);
  EXPECT_THROW(readBinaryModel(other), RunEnd);
}

struct AskedModel {
  int protModels = LG;
  bool usePredefinedProtFreqs = true;
  int rateHetModel = GAMMA;
};

TEST_F(BinaryModelFileTest, RefusesAnotherModelThanThatOfTheRun) {
  OneThread threads;
  const auto start = [&](const AskedModel& asked) {
    // Each amino acid occurs once, so frequencies counted here are 0.05 each. They differ from
    // those in the table of the model, which is how the reader tells the two apart.
    const std::string row = "ARNDCQEGHILKMFPSTWYV";
    treeInstance tr = MakeSmallData(threads, {{AA_DATA, {row, row}}});
    tr.partitionData[0].protModels = asked.protModels;
    tr.partitionData[0].usePredefinedProtFreqs = asked.usePredefinedProtFreqs;
    tr.rateHetModel = asked.rateHetModel;
    analysisDef adef;
    // Gives the model a share of invariable sites to start from; the reader recognizes GAMMA_I by
    // a share above 0.
    adef.estimateInvariant = asked.rateHetModel == GAMMA_I;
    initModel(tr, adef);
    return tr;
  };
  const std::vector<AskedModel> models = {{},
                                          {.protModels = WAG},
                                          {.usePredefinedProtFreqs = false},
                                          {.protModels = GTR, .usePredefinedProtFreqs = false},
                                          {.rateHetModel = CAT},
                                          {.rateHetModel = GAMMA_I}};
  // Pairs each model with each as writer and reader, and a model may be read only by the run that
  // has the same settings.
  for (std::size_t written = 0; written < models.size(); ++written) {
    treeInstance fitted = start(models[written]);
    // Fitted rates that equal those of a fixed protein model are refused, so the GTR model gets
    // one of its own. The others have to keep the rates of their table.
    fitted.partitionData[0].substitutionRates[0] *= models[written].protModels == GTR ? 2.0 : 1.0;
    // The file doesn't name CAT or GAMMA. The reader goes by what a fit leaves behind, a category
    // other than 0 or an alpha other than 1, and without either it would accept both.
    if (models[written].rateHetModel == CAT) {
      fitted.cdta.rateCategory[3] = 1;
    } else {
      fitted.partitionData[0].alpha = 0.5;
    }
    writeBinaryModel(fitted);
    for (std::size_t asked = 0; asked < models.size(); ++asked) {
      SCOPED_TRACE(testing::Message() << "model " << written << " read as " << asked);
      treeInstance tr = start(models[asked]);
      if (asked == written) {
        EXPECT_NO_THROW(readBinaryModel(tr));
      } else {
        EXPECT_THROW(readBinaryModel(tr), RunEnd);
      }
    }
  }
}

TEST_F(BinaryModelFileTest, RefusesAModelOfSeparateLengthsForJointOnes) {
  treeInstance fitted = Fitted();
  // Setting this after the fit is enough, as the flag is all that the file says about branch
  // lengths.
  fitted.multiBranch = true;
  writeBinaryModel(fitted);
  treeInstance joint = Start();
  EXPECT_THROW(readBinaryModel(joint), RunEnd);
  treeInstance separate = Start();
  separate.multiBranch = true;
  EXPECT_NO_THROW(readBinaryModel(separate));
}

TEST_F(BinaryModelFileTest, TakesAModelWithInvariableSitesWhereNoColumnCanBeOne) {
  OneThread threads;
  treeInstance tr =
      MakeSmallData(threads, {{DNA_DATA, {"ACGT", "ACGT"}}, {DNA_DATA, {"AC", "GT"}}});
  tr.rateHetModel = GAMMA_I;
  analysisDef adef;
  adef.estimateInvariant = true;
  initModel(tr, adef);
  ASSERT_EQ(tr.partitionData[1].invariantProportion, 0.0);
  writeBinaryModel(tr);
  // A share of 0 is accepted because the reading run starts from 0 in that partition as well.
  EXPECT_NO_THROW(readBinaryModel(tr));
}

}  // namespace
}  // namespace tarpan
